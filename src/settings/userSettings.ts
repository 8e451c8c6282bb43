import {isRecord} from '@/auth/api/errors'
import {i18n} from '@/i18n/i18n'
import {getDeviceTimeZone} from '@/i18n/locale'

/** The account's settings as stored by the service. Unknown fields are preserved. */
export interface UserSettings {
  /** "linked" while a Telegram bot is connected. */
  botStatus: string
  lang: string
  notificationsEnabled: boolean
  deadlineNotificationsEnabled: boolean
  calendarNotificationsEnabled: boolean
  systemNotificationsEnabled: boolean
  dailyReportsEnabled: boolean
  pwaNotificationsEnabled: boolean
  telegramNotificationsEnabled: boolean
  emailNotificationsEnabled: boolean
  /** IANA name. */
  timezone: string
  weekStartsOn: string
  timeFormat: string
  /** "mon" to "sun". */
  workingDays: string[]
  /** Times are "HH:mm". */
  workTimeStart: string
  workTimeEnd: string
  breakEnabled: boolean
  breakTimeStart: string
  breakTimeEnd: string
  preferredDailyLoad: string
  /** Push subscription data, managed by the push registration. */
  pwaSettings?: Record<string, unknown> | null
  [field: string]: unknown
}

export const DEFAULT_SETTINGS: UserSettings = {
  botStatus: 'none',
  lang: 'ru',
  notificationsEnabled: false,
  deadlineNotificationsEnabled: true,
  calendarNotificationsEnabled: true,
  systemNotificationsEnabled: true,
  dailyReportsEnabled: true,
  pwaNotificationsEnabled: false,
  telegramNotificationsEnabled: false,
  emailNotificationsEnabled: false,
  timezone: getDeviceTimeZone(),
  weekStartsOn: 'monday',
  timeFormat: '24h',
  workingDays: ['mon', 'tue', 'wed', 'thu', 'fri'],
  workTimeStart: '09:00',
  workTimeEnd: '18:00',
  breakEnabled: false,
  breakTimeStart: '13:00',
  breakTimeEnd: '14:00',
  preferredDailyLoad: '8h',
}

/**
 * Replaces missing or invalid fields with their defaults. Times may be null. Without `lang` the
 * app's current language is used, because the app adopts the value.
 */
export function normalizeSettings(settings?: unknown): UserSettings {
  const given = isRecord(settings) ? settings : {}
  const defaults = {...DEFAULT_SETTINGS, lang: i18n.resolvedLanguage}
  const replaced = Object.entries(defaults).filter(([name, usual]) => {
    const value = given[name]
    return typeof value !== typeof usual && !(value === null && /Time(Start|End)$/.test(name))
  })
  const {workingDays} = given
  const days = Array.isArray(workingDays) ? workingDays.filter(day => typeof day === 'string') : []
  return {
    ...defaults,
    ...given,
    ...Object.fromEntries(replaced),
    workingDays: days.length > 0 ? days : [...DEFAULT_SETTINGS.workingDays],
  }
}
