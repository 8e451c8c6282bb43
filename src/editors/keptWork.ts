import {useEffect, useState} from 'react'
import {isSomebodySignedIn, useAuth} from '@/auth/AuthProvider'
import {keptWorkKey} from '@/data/model/keptWorkKey'
import {deviceFacts} from '@/platform/deviceFacts'
import {suddenEnd} from '@/platform/suddenEnd'
import {useLatestCallback} from '@/ui/useLatestCallback'

/**
 * What somebody had typed and not given up when it went from the screen: with the session, which another
 * device may end at any moment, or with the app. It waits for its account to open the same place again.
 */
type KeptWork = Record<string, unknown>

interface Stored {
  /** Another one may know other fields. */
  build: string | null
  work: KeptWork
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
    return stored?.build === deviceFacts.appBuild ? stored.work : {}
  } catch (error) {
    console.warn('Unsaved work can’t be read', error)
    return {}
  }
}

function writeAll(userId: string, work: KeptWork) {
  const key = keptWorkKey(userId)
  try {
    if (Object.keys(work).length === 0) suddenEnd.store.removeItem(key)
    else suddenEnd.store.setItem(key, toText({build: deviceFacts.appBuild, work}))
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

function keep(userId: string, place: string, now: unknown) {
  if (gone.has(userId)) return
  const {[place]: before, ...others} = readAll(userId)
  if (now !== null) writeAll(userId, {...others, [place]: now})
  else if (before !== undefined) writeAll(userId, others)
}

/** What waits there for the account; null for nothing. */
export const findKeptWork = <Work>(userId: string | null, place: string): Work | null =>
  userId === null ? null : ((readAll(userId)[place] as Work | undefined) ?? null)

/** What waited there when the asking component appeared. */
export function useFoundWork<Work>(place: string): Work | null {
  const userId = useAuth().user?.id ?? null
  const [found] = useState(() => findKeptWork<Work>(userId, place))
  return found
}

/**
 * Sees to what stands at that place while it is on the screen; `read` answers null when nothing would be
 * lost. Whoever leaves it while signed in has been asked, and has given it up.
 */
export function useKeptWork(place: string | null, read: () => unknown): void {
  const userId = useAuth().user?.id ?? null
  const readNow = useLatestCallback(read)
  useEffect(() => {
    if (userId === null || place === null) return
    const isSignedIn = isSomebodySignedIn()
    const stop = suddenEnd.subscribe(() => keep(userId, place, readNow()))
    return () => {
      stop()
      const isSessionOver = isSignedIn && !isSomebodySignedIn()
      // In the background nobody gives anything up: Android is taking the screen down.
      keep(userId, place, isSessionOver || suddenEnd.isNear() ? readNow() : null)
    }
  }, [userId, place, readNow])
}
