import {isRecord} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {type AppLocale, getApiLocale, getDeviceTimeZone, resolveAppLocale} from '@/i18n/locale'

/** What the help needs to know of the user's settings. */
export interface UserSettingsSnapshot {
  locale: AppLocale
  timezone: string
  /** Whether a notification can tell that the help goes on. */
  hasNotificationChannel: boolean
}

const FRESH_FOR_MS = 300_000

type UserId = string | null

let remembered: {userId: UserId; at: number; snapshot: UserSettingsSnapshot} | null = null
let loading: {userId: UserId; answer: Promise<UserSettingsSnapshot>} | null = null

export const getDeviceSettingsSnapshot = (): UserSettingsSnapshot => ({
  locale: getApiLocale(),
  timezone: getDeviceTimeZone(),
  hasNotificationChannel: true,
})

const textOf = (value: unknown, name: string): string => {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'string') throw new Error(`The setting ${name} is no text`)
  return value.trim()
}

/** What a setting leaves out counts as on. */
const CHANNELS = [
  'pwaNotificationsEnabled',
  'telegramNotificationsEnabled',
  'emailNotificationsEnabled',
  'systemNotificationsEnabled',
]

function readSettings(reply: unknown): UserSettingsSnapshot {
  const settings = isRecord(reply) ? reply : {}
  return {
    locale: resolveAppLocale([textOf(settings.lang, 'lang'), getApiLocale()]),
    timezone: textOf(settings.timezone, 'timezone') || getDeviceTimeZone(),
    hasNotificationChannel:
      settings.notificationsEnabled !== false && CHANNELS.some(name => settings[name] !== false),
  }
}

/** Never fails: without an answer of the service, the device's own settings have to do. */
export function loadUserSettingsSnapshot(
  apiFetch: ApiFetch,
  givenUserId?: string | null,
): Promise<UserSettingsSnapshot> {
  const userId = givenUserId ?? null
  if (remembered?.userId === userId && Date.now() - remembered.at < FRESH_FOR_MS) {
    return Promise.resolve(remembered.snapshot)
  }
  if (loading?.userId === userId) return loading.answer
  const load = async () => {
    try {
      const snapshot = readSettings(await apiFetch('/user-settings'))
      remembered = {userId, at: Date.now(), snapshot}
      return snapshot
    } catch {
      return getDeviceSettingsSnapshot()
    } finally {
      if (loading === own) loading = null
    }
  }
  const own = {userId, answer: load()}
  loading = own
  return own.answer
}
