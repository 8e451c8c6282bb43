import {useEffect, useMemo, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {createNotificationList} from './notificationList'
import {getNotificationSocketUrl} from './socketUrl'
import type {NotificationList} from './types'

/**
 * Returns the signed-in user's notifications. A new list is created for another user and after a
 * lock, so that a late response never reaches the wrong user.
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
