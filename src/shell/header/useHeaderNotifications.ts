import {usePathname, useRouter} from 'expo-router'
import {useEffect, useState, useSyncExternalStore} from 'react'
import {useDataSelector} from '@/data/context'
import {findRecordId} from '@/notifications/findRecordId'
import {type FindRecordId, getNotificationRoute} from '@/notifications/notificationRoute'
import type {NotificationRecord} from '@/notifications/types'
import {useNotifications} from '@/notifications/useNotifications'
import {systemClock} from '@/platform/clock'
import {createNotificationSurfaces} from './notificationSurfaces'

const EMPTY: never[] = []

/** Selects the records only while notifications are shown. Otherwise every edit would rerender the header. */
function useFindRecordId(isActive: boolean): FindRecordId {
  const tasks = useDataSelector(data => (isActive ? data.tasks : EMPTY))
  const events = useDataSelector(data => (isActive ? data.events : EMPTY))
  const notes = useDataSelector(data => (isActive ? data.notes : EMPTY))
  return (kind, id) => (isActive ? findRecordId({tasks, events, notes}, kind, id) : undefined)
}

/** Returns the notification list, the state of the popover and the center, and their actions. */
export function useHeaderNotifications() {
  const list = useNotifications()
  const router = useRouter()
  const path = usePathname()
  const [surfaces] = useState(() => createNotificationSurfaces(systemClock))
  const shown = useSyncExternalStore(surfaces.subscribe, surfaces.get, surfaces.get)
  const isPopoverOpen = shown.popover !== 'closed'
  const findId = useFindRecordId(isPopoverOpen || shown.centerVisible)

  useEffect(() => surfaces.dispose, [surfaces])
  useEffect(() => surfaces.closeAll(), [surfaces, path])

  const {ensureLoaded, isRealtimeConnected, realtimeArrival} = list
  useEffect(() => {
    if (realtimeArrival) surfaces.arrive(realtimeArrival)
  }, [surfaces, realtimeArrival])

  // Called often: `ensureLoaded` decides whether the list must be refreshed, and stores errors for the UI.
  // After an offline start it loads on the first connection.
  useEffect(() => {
    void ensureLoaded()
  }, [ensureLoaded, isRealtimeConnected, isPopoverOpen, shown.centerVisible])

  const getRoute = (notification: NotificationRecord) => getNotificationRoute(notification, findId)
  return {
    list,
    shown,
    surfaces,
    canOpenNotification: (notification: NotificationRecord) => getRoute(notification) !== undefined,
    activateNotification: (notification: NotificationRecord) => {
      if (!notification.isRead) void list.markAsRead(notification.id)
      const route = getRoute(notification)
      if (!route) return
      surfaces.closeAll()
      router.push(route)
    },
  }
}
