import type {ActivityDayKey} from '@/i18n/dates'
import {isDangerNotification} from './kinds'
import type {NotificationDayGroup} from './notificationGroups'
import type {NotificationRecord} from './types'

/** The center's list is windowed, so each row draws its own part of the frame around its block. */
export type NotificationCenterRow =
  | {kind: 'day'; key: string; day: ActivityDayKey; count: number}
  | {
      kind: 'notification'
      key: string
      notification: NotificationRecord
      danger: boolean
      isFirst: boolean
      isLast: boolean
    }

const blockOf = (
  notifications: readonly NotificationRecord[],
  danger: boolean,
): NotificationCenterRow[] =>
  notifications.map((notification, index) => ({
    kind: 'notification',
    key: notification.id,
    notification,
    danger,
    isFirst: index === 0,
    isLast: index === notifications.length - 1,
  }))

/** Within a day, what went wrong comes first, in a block of its own. */
export const buildNotificationCenterRows = (
  groups: readonly NotificationDayGroup[],
): NotificationCenterRow[] =>
  groups.flatMap(({key, items}) => [
    {kind: 'day', key: `day:${key}`, day: key, count: items.length},
    ...blockOf(items.filter(isDangerNotification), true),
    ...blockOf(
      items.filter(item => !isDangerNotification(item)),
      false,
    ),
  ])
