import {usePathname, useRouter} from 'expo-router'
import {useEffect, useState, useSyncExternalStore} from 'react'
import {useDataSelector} from '@/data/context'
import {findRecordId} from '@/notifications/findRecordId'
import {type FindRecordId, getNotificationRoute} from '@/notifications/notificationRoute'
import type {NotificationRecord} from '@/notifications/types'
import {useNotifications} from '@/notifications/useNotifications'
import {systemClock} from '@/platform/clock'
import {createNotificationSurfaces} from './notificationSurfaces'

const NOTHING: never[] = []

/** Only while notifications are shown: else every edit would draw the header anew. */
function useFindRecordId(isShown: boolean): FindRecordId {
  const tasks = useDataSelector(data => (isShown ? data.tasks : NOTHING))
  const events = useDataSelector(data => (isShown ? data.events : NOTHING))
  const notes = useDataSelector(data => (isShown ? data.notes : NOTHING))
  return (kind, id) => (isShown ? findRecordId({tasks, events, notes}, kind, id) : undefined)
}

/** The bell's list with its two surfaces, and what a press on a notification does. */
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
