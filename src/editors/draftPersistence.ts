import {useEffect, useState} from 'react'
import {isSomebodySignedIn, useAuth} from '@/auth/AuthProvider'
import {persistedDraftsStorageKey} from '@/data/model/persistedDraftsStorageKey'
import {appTermination} from '@/platform/appTermination'
import {useLatestCallback} from '@/ui/useLatestCallback'

/**
 * What somebody had typed and not given up when it went from the screen: with the session, which another
 * device may end at any moment, or with the app. It waits for its account to open the same place again.
 */
type PersistedDrafts = Record<string, unknown>

/** To be raised when what a form has kept can't be read as it was any more: an update ends the app, too. */
const DRAFT_FORMAT_VERSION = 1

interface Stored {
  layout: number
  work: PersistedDrafts
}

/** A form that was left in the middle. */
export interface FormDraft<Form> {
  form: Form
  /** As it would have been without the user. */
  filled: Form
}

const DATE = '$date'

/** A date would come back as a text. */
const toText = (stored: Stored) =>
  JSON.stringify(stored, function (this: Record<string, unknown>, name, value: unknown) {
    const own = this[name]
    return own instanceof Date ? {[DATE]: own.getTime()} : value
  })

const reviveDate = (_name: string, value: unknown) =>
  typeof value === 'object' && value !== null && DATE in value
    ? new Date(value[DATE] as number)
    : value

function readAll(userId: string): PersistedDrafts {
  try {
    const text = appTermination.store.getItem(persistedDraftsStorageKey(userId))
    const stored = text === null ? null : (JSON.parse(text, reviveDate) as Stored)
    return stored?.layout === DRAFT_FORMAT_VERSION ? stored.work : {}
  } catch (error) {
    console.warn('Unsaved work can’t be read', error)
    return {}
  }
}

function writeAll(userId: string, work: PersistedDrafts) {
  const key = persistedDraftsStorageKey(userId)
  try {
    if (Object.keys(work).length === 0) appTermination.store.removeItem(key)
    else appTermination.store.setItem(key, toText({layout: DRAFT_FORMAT_VERSION, work}))
  } catch (error) {
    console.warn('Unsaved work can’t be kept', error)
  }
}

/** Accounts that were deleted while something of theirs still stood on the screen. */
const deletedUserIds = new Set<string>()

export function deletePersistedDrafts(userId: string): void {
  deletedUserIds.add(userId)
  writeAll(userId, {})
}

/** Null for nothing. */
export function persistDraft(userId: string, draftKey: string, now: unknown) {
  if (deletedUserIds.has(userId)) return
  const {[draftKey]: before, ...others} = readAll(userId)
  if (now !== null) writeAll(userId, {...others, [draftKey]: now})
  else if (before !== undefined) writeAll(userId, others)
}

/** What waits there for the account; null for nothing. */
export const readPersistedDraft = <Work>(userId: string | null, place: string): Work | null =>
  userId === null ? null : ((readAll(userId)[place] as Work | undefined) ?? null)

/**
 * What the user had changed, over what the record has become since. Fields that say one thing together stay
 * together.
 */
export function mergeDraftIntoForm<Form extends object>(
  {form, filled}: FormDraft<Form>,
  now: Form,
  groups: readonly (readonly (keyof Form)[])[] = [],
): Form {
  const isTyped = (name: keyof Form) => JSON.stringify(form[name]) !== JSON.stringify(filled[name])
  const names = (Object.keys(now) as (keyof Form)[]).filter(name =>
    (groups.find(group => group.includes(name)) ?? [name]).some(isTyped),
  )
  return {...now, ...Object.fromEntries(names.map(name => [name, form[name]]))}
}

/** What waited there when the asking component appeared. */
export function useRestoredDraft<Work>(place: string): Work | null {
  const userId = useAuth().user?.id ?? null
  const [found] = useState(() => readPersistedDraft<Work>(userId, place))
  return found
}

/**
 * Sees to what stands at that place while it is on the screen; `read` answers null when nothing would be
 * lost. Whoever leaves it while signed in has been asked, and has given it up, unless it `outlastsForm`.
 */
export function useDraftPersistence(
  place: string | null,
  read: (place: string) => unknown,
  {keepOnUnmount = false} = {},
): void {
  const userId = useAuth().user?.id ?? null
  const readNow = useLatestCallback(read)
  const getPlace = useLatestCallback(() => place)
  useEffect(() => {
    if (userId === null || place === null) return
    const isSignedIn = isSomebodySignedIn()
    const stop = appTermination.subscribe(() => persistDraft(userId, place, readNow(place)))
    return () => {
      stop()
      const isSessionOver = isSignedIn && !isSomebodySignedIn()
      // In the background nobody gives anything up: Android takes the screen down, and what closes by
      // itself has been saved.
      const isTakenDown = appTermination.isPossible() && getPlace() === place
      const stays = keepOnUnmount || isSessionOver || isTakenDown
      persistDraft(userId, place, stays ? readNow(place) : null)
    }
  }, [userId, place, readNow, getPlace, keepOnUnmount])
}
