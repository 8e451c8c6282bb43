import type {ActivityDayKey} from '@/i18n/dates'
import {isDangerNotification} from './kinds'
import type {NotificationDayGroup} from './notificationGroups'
import type {NotificationRecord} from './types'

/** A row of the virtualized list. Each row draws its own part of the border around its block. */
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

const buildBlockRows = (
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

/**
 * Builds the rows of the notification center. Within a day, failed and overdue items come first in
 * a separate block.
 */
export const buildNotificationCenterRows = (
  groups: readonly NotificationDayGroup[],
): NotificationCenterRow[] =>
  groups.flatMap(({key, items}) => [
    {kind: 'day', key: `day:${key}`, day: key, count: items.length},
    ...buildBlockRows(items.filter(isDangerNotification), true),
    ...buildBlockRows(
      items.filter(item => !isDangerNotification(item)),
      false,
    ),
  ])
