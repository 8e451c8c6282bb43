import {ACTIVITY_DAY_KEYS, type ActivityDayKey, activityDayKey} from '@/i18n/dates'
import {getNotificationTab} from './kinds'
import {newestFirst} from './mergeNotifications'
import type {NotificationRecord} from './types'

export const NOTIFICATION_TABS = ['all', 'events', 'system'] as const
export type NotificationTab = (typeof NOTIFICATION_TABS)[number]

export interface NotificationDayGroup {
  key: ActivityDayKey
  /** Newest first. */
  items: NotificationRecord[]
}

export const filterNotifications = (
  notifications: readonly NotificationRecord[],
  tab: NotificationTab,
): readonly NotificationRecord[] =>
  tab === 'all'
    ? notifications
    : notifications.filter(notification => getNotificationTab(notification) === tab)

export function groupNotificationsByDay(
  notifications: readonly NotificationRecord[],
  now: Date,
): NotificationDayGroup[] {
  const days: Record<ActivityDayKey, NotificationRecord[]> = {today: [], yesterday: [], earlier: []}
  for (const notification of notifications.toSorted(newestFirst)) {
    days[activityDayKey(notification.timestamp, now)].push(notification)
  }
  return ACTIVITY_DAY_KEYS.map(key => ({key, items: days[key]})).filter(
    ({items}) => items.length > 0,
  )
}
