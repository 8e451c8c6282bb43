import {usePathname, useRouter} from 'expo-router'
import {useEffect, useState, useSyncExternalStore} from 'react'
import {useDataSelector} from '@/data/context'
import {findRecordId} from '@/notifications/findRecordId'
import {type FindRecordId, getNotificationRoute} from '@/notifications/notificationRoute'
import type {NotificationRecord} from '@/notifications/types'
import {useNotifications} from '@/notifications/useNotifications'
import {systemClock} from '@/platform/clock'
import {createNotificationSurfaces} from './notificationSurfaces'

function useFindRecordId(): FindRecordId {
  const tasks = useDataSelector(data => data.tasks)
  const events = useDataSelector(data => data.events)
  const notes = useDataSelector(data => data.notes)
  return (kind, id) => findRecordId({tasks, events, notes}, kind, id)
}

/** The bell's list with its two surfaces, and what a press on a notification does. */
export function useHeaderNotifications() {
  const list = useNotifications()
  const findId = useFindRecordId()
  const router = useRouter()
  const path = usePathname()
  const [surfaces] = useState(() => createNotificationSurfaces(systemClock))
  const shown = useSyncExternalStore(surfaces.subscribe, surfaces.get, surfaces.get)

  useEffect(() => surfaces.dispose, [surfaces])
  useEffect(() => surfaces.closeAll(), [surfaces, path])

  const {ensureLoaded, isRealtimeConnected, realtimeArrival} = list
  useEffect(() => {
    if (realtimeArrival) surfaces.arrive(realtimeArrival)
  }, [surfaces, realtimeArrival])

  const isPopoverOpen = shown.popover !== 'closed'
  // The list decides itself whether it is fresh enough, and keeps its failures for the two surfaces.
  // After a start without a connection it comes with the first one.
  useEffect(() => {
    void ensureLoaded()
  }, [ensureLoaded, isRealtimeConnected, isPopoverOpen, shown.centerVisible])

  const routeOf = (notification: NotificationRecord) => getNotificationRoute(notification, findId)
  return {
    list,
    shown,
    surfaces,
    canOpenNotification: (notification: NotificationRecord) => routeOf(notification) !== undefined,
    activateNotification: (notification: NotificationRecord) => {
      if (!notification.isRead) void list.markAsRead(notification.id)
      const route = routeOf(notification)
      if (!route) return
      surfaces.closeAll()
      router.push(route)
    },
  }
}
