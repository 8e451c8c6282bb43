import {useEffect, useMemo, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {createNotificationList} from './notificationList'
import {getNotificationSocketUrl} from './socketUrl'
import type {NotificationList} from './types'

/**
 * The signed-in user's notifications, held by the component that calls this. Another user, or the same
 * one after a lock, gets a list of their own, so no late answer reaches the wrong one.
 */
export function useNotifications(): NotificationList {
  const {apiFetch, apiUrl, isAuthenticated, user} = useAuth()
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  const userId = user?.id
  const list = useMemo(
    () =>
      createNotificationList({
        apiFetch,
        subscribeRealtime,
        socketUrl: getNotificationSocketUrl(apiUrl),
        appState,
        clock: systemClock,
      }),
    // eslint-disable-next-line react/exhaustive-deps -- see above
    [apiFetch, apiUrl, subscribeRealtime, isAuthenticated, userId],
  )
  useEffect(() => (isAuthenticated ? list.start() : undefined), [list, isAuthenticated])
  return {...useSyncExternalStore(list.subscribe, list.get, list.get), ...list.operations}
}
