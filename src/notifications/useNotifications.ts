import {useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {systemClock} from '@/platform/clock'
import {createNotificationList} from './notificationList'
import type {NotificationList} from './types'

/** The signed-in user's notifications, held by the component that calls this. */
export function useNotifications(): NotificationList {
  const {apiFetch} = useAuth()
  const [list] = useState(() => createNotificationList(apiFetch, () => systemClock.now()))
  return {...useSyncExternalStore(list.subscribe, list.get, list.get), ...list.operations}
}
