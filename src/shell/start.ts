import {useSyncExternalStore} from 'react'
import {restoreSession} from '@/auth/AuthProvider'
import {type Opening, readOpening} from '@/data/cache/opening'
import {getAccountCacheKey} from '@/data/cache/persist'
import {systemClock} from '@/platform/clock'
import {createStore} from '@/platform/createStore'
import {keyValueStore} from '@/platform/keyValue'

/** A device that answers slowly isn't waited for any longer. */
const LIMIT_MS = 1000

const isRead = createStore(false)
let found: {userId: string; opening: Opening | null} | null = null

async function readDevice() {
  const userId = await restoreSession()
  if (userId === null) return
  const opening = await readOpening(keyValueStore, getAccountCacheKey(userId), systemClock.now())
  if (!isRead.get()) found = {userId, opening}
}

// Begun with the script, while the fonts load: the first thing that is drawn is the user's own screen.
void readDevice().finally(() => isRead.set(true))
systemClock.setTimeout(() => isRead.set(true), LIMIT_MS)

/** Whether all is there that the first drawing shows. */
export const useStart = () => useSyncExternalStore(isRead.subscribe, isRead.get, isRead.get)

/** Only once: whoever signs in again later has done more since. */
export function takeOpening(userId: string | null): Opening | null {
  if (!found || found.userId !== userId) return null
  const {opening} = found
  found = null
  return opening
}
