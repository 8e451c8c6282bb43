import {useSyncExternalStore} from 'react'
import {restoreSession} from '@/auth/AuthProvider'
import {readStartupCache} from '@/data/cache/startupCache'
import type {StartupCache} from '@/data/types'
import {getAccountCacheKey} from '@/data/cache/accountCache'
import {systemClock} from '@/platform/clock'
import {createStore} from '@/platform/createStore'
import {keyValueStore} from '@/platform/keyValue'
import {links} from '@/platform/links'
import {preloadComponent} from '@/ui/lazyComponent'
import {AIScreen, CalendarRoute, NotesScreen, WorkspacesScreen} from './screens'

/** The app renders after this time even if the device's storage is still loading. */
const TIMEOUT_MS = 1000

const isReady = createStore(false)
let restored: {userId: string; startupCache: StartupCache | null} | null = null

async function restoreFromDevice() {
  const userId = await restoreSession()
  if (userId === null) return
  const startupCache = await readStartupCache(
    keyValueStore,
    getAccountCacheKey(userId),
    systemClock.now(),
  )
  if (!isReady.get()) restored = {userId, startupCache}
}

const tabs: Partial<Record<string, object>> = {
  ai: AIScreen,
  calendar: CalendarRoute,
  notes: NotesScreen,
  workspaces: WorkspacesScreen,
}

/** Preloads the screen of the tab in the URL. Only Today and Tasks are in the first script. */
async function loadOpenedTab() {
  const [, , , name = ''] = (await links.getInitialUrl())?.split(/[/?#]/) ?? []
  const screen = tabs[name]
  if (screen) preloadComponent(screen)
}

void loadOpenedTab()
// Starts on import, while the fonts load, so that the first rendered screen already shows the user's data.
void restoreFromDevice().finally(() => isReady.set(true))
systemClock.setTimeout(() => isReady.set(true), TIMEOUT_MS)

/** Returns whether the session and the startup cache have been restored. */
export const useIsStartupReady = () =>
  useSyncExternalStore(isReady.subscribe, isReady.get, isReady.get)

/** Returns the startup cache once: after a later sign-in it would be stale. */
export function consumeStartupCache(userId: string | null): StartupCache | null {
  if (!restored || restored.userId !== userId) return null
  const {startupCache} = restored
  restored = null
  return startupCache
}
