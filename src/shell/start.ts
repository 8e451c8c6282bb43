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

/** A device that answers slowly isn't waited for any longer. */
const LIMIT_MS = 1000

const isRead = createStore(false)
let found: {userId: string; opening: StartupCache | null} | null = null

async function readDevice() {
  const userId = await restoreSession()
  if (userId === null) return
  const opening = await readStartupCache(
    keyValueStore,
    getAccountCacheKey(userId),
    systemClock.now(),
  )
  if (!isRead.get()) found = {userId, opening}
}

const tabs: Partial<Record<string, object>> = {
  ai: AIScreen,
  calendar: CalendarRoute,
  notes: NotesScreen,
  workspaces: WorkspacesScreen,
}

/** A browser opens the app at any of its tabs, and only Today and the tasks come with the first script. */
async function loadOpenedTab() {
  const [, , , name = ''] = (await links.getInitialUrl())?.split(/[/?#]/) ?? []
  const screen = tabs[name]
  if (screen) preloadComponent(screen)
}

void loadOpenedTab()
// Begun with the script, while the fonts load: the first thing that is drawn is the user's own screen.
void readDevice().finally(() => isRead.set(true))
systemClock.setTimeout(() => isRead.set(true), LIMIT_MS)

/** Whether all is there that the first drawing shows. */
export const useIsStartupReady = () =>
  useSyncExternalStore(isRead.subscribe, isRead.get, isRead.get)

/** Only once: whoever signs in again later has done more since. */
export function consumeStartupCache(userId: string | null): StartupCache | null {
  if (!found || found.userId !== userId) return null
  const {opening} = found
  found = null
  return opening
}
