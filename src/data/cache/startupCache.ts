/**
 * What screens show first, beside the account's document: a start draws it while the document, which may
 * be large, is still to be read. It is made when the account has come to rest, so that no edit waits for
 * it, and counts only for the copy that it was made of.
 */
import {isRecord} from '@/auth/api/errors'
import {addDays, startOfDay} from '@/i18n/dates'
import type {KeyValueStore} from '@/platform/types'
import type {StartupCache} from '../types'
import {getDeltaKey, endsWithWriteId} from './accountDocument'

interface StoredStartupCache {
  /** The mark of that copy. */
  of: string
  /** What is due changes at midnight, so a start of tomorrow finds its own. */
  days: {day: number; shown: StartupCache}[]
}

export const getStartupCacheKey = (key: string) => `${key}:opening`

export function serializeStartupCache(
  mark: string,
  now: number,
  describe: (day: Date) => StartupCache,
): string {
  const today = startOfDay(new Date(now))
  const days = [today, addDays(today, 1)].map(day => ({day: day.getTime(), shown: describe(day)}))
  return JSON.stringify({of: mark, days} satisfies StoredStartupCache)
}

/** Null where the account has to be read first. */
export async function readStartupCache(
  storage: KeyValueStore,
  key: string,
  now: number,
): Promise<StartupCache | null> {
  try {
    const [text, changes] = await Promise.all([
      storage.getItem(getStartupCacheKey(key)),
      storage.getItem(getDeltaKey(key)),
    ])
    if (text === null) return null
    const {of, days} = JSON.parse(text) as StoredStartupCache
    // Without a text of changes the document is a small one.
    const latest = changes ?? (await storage.getItem(key))
    if (latest === null || !endsWithWriteId(latest, of)) return null
    const today = startOfDay(new Date(now)).getTime()
    const shown = days.find(({day}) => day === today)?.shown
    return isRecord(shown) ? shown : null
  } catch {
    return null
  }
}
