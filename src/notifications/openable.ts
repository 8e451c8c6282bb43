import {i18n} from '@/i18n/i18n'
import {PAYLOAD_KINDS} from './kinds'
import {isPmProjectUpdateNotificationData} from './payloads'
import type {NotificationRecord} from './types'

/** A morning digest can only be recognized by its title, which is in the user's language. */
export const isMorningDigest = ({title}: NotificationRecord) =>
  title.trim().toLowerCase() === i18n.t('notificationsHeader.morningDigestReady').toLowerCase()

/**
 * Returns whether a notification can be opened. `hasScreen` tells whether its record still exists.
 */
export function isOpenable(
  notification: NotificationRecord,
  hasScreen: (notification: NotificationRecord) => boolean = () => true,
): boolean {
  const {data, sourceType, sourceId} = notification
  if (data?.kind === PAYLOAD_KINDS.projectUpdate) return isPmProjectUpdateNotificationData(data)
  if (
    data?.kind === PAYLOAD_KINDS.dailyReport ||
    sourceType === 'ai' ||
    isMorningDigest(notification)
  ) {
    return true
  }
  const isAboutRecord = sourceType === 'task' || sourceType === 'event' || sourceType === 'note'
  return isAboutRecord && Boolean(sourceId) && hasScreen(notification)
}
