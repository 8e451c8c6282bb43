import {loadNotifications} from '@/platform/notifications'
import type {NotificationPresentation, Notifications} from '@/platform/types'
import {isTaskRunPushPayload} from './payloads'

const FULL_PRESENTATION: NotificationPresentation = {
  sound: true,
  badge: true,
  banner: true,
  list: true,
}
/** Used for agents' runs while the app is open, because the app itself shows their progress. */
const SILENT_PRESENTATION: NotificationPresentation = {
  sound: false,
  badge: true,
  banner: false,
  list: false,
}

export function installAppNotificationHandler(
  notifications: Pick<Notifications, 'setPresentation'>,
) {
  notifications.setPresentation(data =>
    isTaskRunPushPayload(data) ? SILENT_PRESENTATION : FULL_PRESENTATION,
  )
}

let loading: Promise<Notifications | null> | undefined

/** Loads the device's notifications API once. Returns null if there is none. */
export const getNotificationsApi = () =>
  (loading ??= loadNotifications().then(notifications => {
    if (notifications) installAppNotificationHandler(notifications)
    return notifications
  }))
