import {format} from 'date-fns/format'
import {formatDistance} from 'date-fns/formatDistance'
import {formatDistanceStrict} from 'date-fns/formatDistanceStrict'
import {enUS} from 'date-fns/locale/en-US'
import {es} from 'date-fns/locale/es'
import {ru} from 'date-fns/locale/ru'
import {activityDayKey, toDate} from '@/i18n/dates'
import {i18n} from '@/i18n/i18n'
import {systemCopy} from '@/i18n/systemCopy'
import {MINUTE_MS} from '@/i18n/units'

const locales = {en: enUS, es, ru}

const currentLocale = () => locales[i18n.resolvedLanguage]

/**
 * Returns a text such as "now", "5 minutes ago", "yesterday, 14:05", "3 Mar, 14:05" or "3 Mar
 * 2024".
 */
export function formatNotificationTime(timestamp: string, now: Date): string {
  const date = toDate(timestamp)
  if (!date) return ''
  const copy = systemCopy.notificationsPopover
  const age = now.getTime() - date.getTime()
  if (age > -1000 && age < MINUTE_MS) return copy.justNow

  const locale = currentLocale()
  const day = activityDayKey(date, now)
  if (day === 'today') {
    const distance = Math.abs(age)
    const unit = distance < MINUTE_MS ? 'second' : distance < 60 * MINUTE_MS ? 'minute' : 'hour'
    return formatDistanceStrict(date, now, {unit, roundingMethod: 'floor', addSuffix: true, locale})
  }
  if (day === 'yesterday') return copy.yesterdayAt(format(date, 'HH:mm'))
  const isThisYear = date.getFullYear() === now.getFullYear()
  return format(date, isThisYear ? 'd MMM, HH:mm' : 'd MMM yyyy', {locale})
}

/** Returns a text such as "about 3 hours ago" or "5 days ago". */
export const formatRelativeTime = (date: Date, now: Date): string =>
  formatDistance(date, now, {addSuffix: true, locale: currentLocale()})
