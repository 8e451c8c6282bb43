import {useTaskCardNow} from '@/i18n/minuteClock'
import {MINUTE_MS} from '@/i18n/units'
import type {NotificationRecord} from './types'

/**
 * Returns the current time, updated every minute. If a notification is newer than the last update,
 * returns its timestamp, so that it isn't in the future.
 */
export function useNotificationClock(notifications: readonly NotificationRecord[]): Date {
  const lastMinute = useTaskCardNow()
  const end = lastMinute + MINUTE_MS
  const now = notifications.reduce((latest, {timestamp}) => {
    const time = Date.parse(timestamp)
    return time > latest && time < end ? time : latest
  }, lastMinute)
  return new Date(now)
}
