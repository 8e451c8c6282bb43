import {useEffect, useState} from 'react'
import {isSomebodySignedIn, useAuth} from '@/auth/AuthProvider'
import {keptWorkKey} from '@/data/model/keptWorkKey'
import {suddenEnd} from '@/platform/suddenEnd'
import {useLatestCallback} from '@/ui/useLatestCallback'

/**
 * What somebody had typed and not given up when it went from the screen: with the session, which another
 * device may end at any moment, or with the app. It waits for its account to open the same place again.
 */
type KeptWork = Record<string, unknown>

/** To be raised when what a form has kept can't be read as it was any more: an update ends the app, too. */
const LAYOUT = 1

interface Stored {
  layout: number
  work: KeptWork
}

/** A form that was left in the middle. */
export interface KeptForm<Form> {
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

function readAll(userId: string): KeptWork {
  try {
    const text = suddenEnd.store.getItem(keptWorkKey(userId))
    const stored = text === null ? null : (JSON.parse(text, reviveDate) as Stored)
    return stored?.layout === LAYOUT ? stored.work : {}
  } catch (error) {
    console.warn('Unsaved work can’t be read', error)
    return {}
  }
}

function writeAll(userId: string, work: KeptWork) {
  const key = keptWorkKey(userId)
  try {
    if (Object.keys(work).length === 0) suddenEnd.store.removeItem(key)
    else suddenEnd.store.setItem(key, toText({layout: LAYOUT, work}))
  } catch (error) {
    console.warn('Unsaved work can’t be kept', error)
  }
}

/** Accounts that were deleted while something of theirs still stood on the screen. */
const gone = new Set<string>()

export function giveUpKeptWork(userId: string): void {
  gone.add(userId)
  writeAll(userId, {})
}

/** Null for nothing. */
export function keepWork(userId: string, place: string, now: unknown) {
  if (gone.has(userId)) return
  const {[place]: before, ...others} = readAll(userId)
  if (now !== null) writeAll(userId, {...others, [place]: now})
  else if (before !== undefined) writeAll(userId, others)
}

/** What waits there for the account; null for nothing. */
export const findKeptWork = <Work>(userId: string | null, place: string): Work | null =>
  userId === null ? null : ((readAll(userId)[place] as Work | undefined) ?? null)

/**
 * What the user had changed, over what the record has become since. Fields that say one thing together stay
 * together.
 */
export function layOver<Form extends object>(
  {form, filled}: KeptForm<Form>,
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
export function useFoundWork<Work>(place: string): Work | null {
  const userId = useAuth().user?.id ?? null
  const [found] = useState(() => findKeptWork<Work>(userId, place))
  return found
}

/**
 * Sees to what stands at that place while it is on the screen; `read` answers null when nothing would be
 * lost. Whoever leaves it while signed in has been asked, and has given it up, unless it `outlastsForm`.
 */
export function useKeptWork(
  place: string | null,
  read: (place: string) => unknown,
  {outlastsForm = false} = {},
): void {
  const userId = useAuth().user?.id ?? null
  const readNow = useLatestCallback(read)
  const getPlace = useLatestCallback(() => place)
  useEffect(() => {
    if (userId === null || place === null) return
    const isSignedIn = isSomebodySignedIn()
    const stop = suddenEnd.subscribe(() => keepWork(userId, place, readNow(place)))
    return () => {
      stop()
      const isSessionOver = isSignedIn && !isSomebodySignedIn()
      // In the background nobody gives anything up: Android takes the screen down, and what closes by
      // itself has been saved.
      const isTakenDown = suddenEnd.isNear() && getPlace() === place
      const stays = outlastsForm || isSessionOver || isTakenDown
      keepWork(userId, place, stays ? readNow(place) : null)
    }
  }, [userId, place, readNow, getPlace, outlastsForm])
}
