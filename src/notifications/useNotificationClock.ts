import {useTaskCardNow} from '@/i18n/minuteClock'
import {MINUTE_MS} from '@/i18n/units'
import type {NotificationRecord} from './types'

/** Now, to the minute. What has just come would lie ahead of the last minute, so it counts with its own time. */
export function useNotificationClock(notifications: readonly NotificationRecord[]): Date {
  const lastMinute = useTaskCardNow()
  const end = lastMinute + MINUTE_MS
  const now = notifications.reduce((latest, {timestamp}) => {
    const time = Date.parse(timestamp)
    return time > latest && time < end ? time : latest
  }, lastMinute)
  return new Date(now)
}
