/**
 * The startup cache: a small copy of the first screens, shown while the large account document is being
 * loaded. It is written when the app is idle, so it never delays an edit, and is valid only for the document
 * from which it was built.
 */
import {isRecord} from '@/auth/api/errors'
import {addDays, startOfDay} from '@/i18n/dates'
import type {KeyValueStore} from '@/platform/types'
import type {StartupCache} from '../types'
import {getDeltaKey, endsWithWriteId} from './accountDocument'

interface StoredStartupCache {
  /** The write ID of the account document from which this cache was made. */
  of: string
  /** The startup data for today and for tomorrow, because other tasks are due after midnight. */
  days: {day: number; shown: StartupCache}[]
}

export const getStartupCacheKey = (key: string) => `${key}:opening`

export function serializeStartupCache(
  writeId: string,
  now: number,
  buildStartupCache: (day: Date) => StartupCache,
): string {
  const today = startOfDay(new Date(now))
  const days = [today, addDays(today, 1)].map(day => ({
    day: day.getTime(),
    shown: buildStartupCache(day),
  }))
  return JSON.stringify({of: writeId, days} satisfies StoredStartupCache)
}

/** Returns the startup cache; null when it is missing or outdated. */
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
    // Small documents have no delta, so the write ID is in the account document itself.
    const latest = changes ?? (await storage.getItem(key))
    if (latest === null || !endsWithWriteId(latest, of)) return null
    const today = startOfDay(new Date(now)).getTime()
    const shown = days.find(({day}) => day === today)?.shown
    return isRecord(shown) ? shown : null
  } catch {
    return null
  }
}
