import {useEffect, useState} from 'react'
import {isSomebodySignedIn, useAuth} from '@/auth/AuthProvider'
import {persistedDraftsStorageKey} from '@/data/model/persistedDraftsStorageKey'
import {appTermination} from '@/platform/appTermination'
import {useLatestCallback} from '@/ui/useLatestCallback'

/**
 * Unsaved input by draft key, stored when the app or the session ends while a form is open. It is restored
 * when the same account opens the same form again.
 */
type PersistedDrafts = Record<string, unknown>

/** Increase it when older drafts can no longer be read: an app update also leaves drafts behind. */
const DRAFT_FORMAT_VERSION = 1

interface Stored {
  layout: number
  work: PersistedDrafts
}

/** The unsaved state of a form. */
export interface FormDraft<Form> {
  form: Form
  /** The form without the user's changes. */
  filled: Form
}

const DATE = '$date'

/** JSON turns dates into strings, so they are marked. */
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

/** Accounts deleted while a form of theirs was open: its drafts are not saved. */
const deletedUserIds = new Set<string>()

export function deletePersistedDrafts(userId: string): void {
  deletedUserIds.add(userId)
  writeAll(userId, {})
}

/** Null deletes the draft. */
export function persistDraft(userId: string, draftKey: string, now: unknown) {
  if (deletedUserIds.has(userId)) return
  const {[draftKey]: before, ...others} = readAll(userId)
  if (now !== null) writeAll(userId, {...others, [draftKey]: now})
  else if (before !== undefined) writeAll(userId, others)
}

/** The account's draft with this key, or null. */
export const readPersistedDraft = <Work>(userId: string | null, place: string): Work | null =>
  userId === null ? null : ((readAll(userId)[place] as Work | undefined) ?? null)

/**
 * Applies a draft's changed fields to the current form. `groups` are fields that only make sense together:
 * when one of them was changed, all come from the draft.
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

/** The draft that was stored when the component mounted. */
export function useRestoredDraft<Work>(place: string): Work | null {
  const userId = useAuth().user?.id ?? null
  const [found] = useState(() => readPersistedDraft<Work>(userId, place))
  return found
}

/**
 * Stores the draft that `read` returns when the app or the session ends; null means that there is nothing to
 * store. Closing the form deletes the draft, because the user was asked first, unless `keepOnUnmount` is set.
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
      // An unmount in the background is Android destroying the screen, not the user discarding the form. A form
      // that closes by itself has a null key by then: it has been saved.
      const isTakenDown = appTermination.isPossible() && getPlace() === place
      const stays = keepOnUnmount || isSessionOver || isTakenDown
      persistDraft(userId, place, stays ? readNow(place) : null)
    }
  }, [userId, place, readNow, getPlace, keepOnUnmount])
}
