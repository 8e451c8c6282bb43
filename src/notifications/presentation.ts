import {loadNotifications} from '@/platform/notifications'
import type {NotificationPresentation, Notifications} from '@/platform/types'
import {isTaskRunPushPayload} from './payloads'

const IN_FULL: NotificationPresentation = {sound: true, badge: true, banner: true, list: true}
/** The app tells the news of an agent's run itself while somebody looks at it. */
const QUIET: NotificationPresentation = {sound: false, badge: true, banner: false, list: false}

export function installAppNotificationHandler(
  notifications: Pick<Notifications, 'setPresentation'>,
) {
  notifications.setPresentation(data => (isTaskRunPushPayload(data) ? QUIET : IN_FULL))
}

let loading: Promise<Notifications | null> | undefined

/** The device's notifications, loaded once; null where there are none. */
export const getNotificationsApi = () =>
  (loading ??= loadNotifications().then(notifications => {
    if (notifications) installAppNotificationHandler(notifications)
    return notifications
  }))
