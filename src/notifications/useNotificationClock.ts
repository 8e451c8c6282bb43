import {useLayoutEffect} from 'react'
import {minuteClock, useTaskCardNow} from '@/i18n/minuteClock'
import type {NotificationRecord} from './types'

/** Now, to the minute. What has just come would lie ahead of the last minute, so it counts anew. */
export function useNotificationClock(notifications: readonly NotificationRecord[]): Date {
  const now = useTaskCardNow()
  useLayoutEffect(() => minuteClock.renew(), [notifications])
  return new Date(now)
}
