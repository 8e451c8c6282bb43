import {isRecord} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {type AppLocale, getApiLocale, getDeviceTimeZone, resolveAppLocale} from '@/i18n/locale'

/** User settings that task help needs. */
export interface UserSettingsSnapshot {
  locale: AppLocale
  timezone: string
  /** True if the user can be notified about the run while the sheet is closed. */
  hasNotificationChannel: boolean
}

const CACHE_DURATION_MS = 300_000

type UserId = string | null

let cached: {userId: UserId; at: number; snapshot: UserSettingsSnapshot} | null = null
let loading: {userId: UserId; answer: Promise<UserSettingsSnapshot>} | null = null

export const getDeviceSettingsSnapshot = (): UserSettingsSnapshot => ({
  locale: getApiLocale(),
  timezone: getDeviceTimeZone(),
  hasNotificationChannel: true,
})

const readSettingText = (value: unknown, name: string): string => {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'string') throw new Error(`The setting ${name} is no text`)
  return value.trim()
}

/** A channel counts as on if its setting is missing. */
const CHANNELS = [
  'pwaNotificationsEnabled',
  'telegramNotificationsEnabled',
  'emailNotificationsEnabled',
  'systemNotificationsEnabled',
]

function readSettings(reply: unknown): UserSettingsSnapshot {
  const settings = isRecord(reply) ? reply : {}
  return {
    locale: resolveAppLocale([readSettingText(settings.lang, 'lang'), getApiLocale()]),
    timezone: readSettingText(settings.timezone, 'timezone') || getDeviceTimeZone(),
    hasNotificationChannel:
      settings.notificationsEnabled !== false && CHANNELS.some(name => settings[name] !== false),
  }
}

/**
 * Loads the user's settings, with a cache of five minutes. Falls back to the device's settings if
 * the request fails.
 */
export function loadUserSettingsSnapshot(
  apiFetch: ApiFetch,
  givenUserId?: string | null,
): Promise<UserSettingsSnapshot> {
  const userId = givenUserId ?? null
  if (cached?.userId === userId && Date.now() - cached.at < CACHE_DURATION_MS) {
    return Promise.resolve(cached.snapshot)
  }
  if (loading?.userId === userId) return loading.answer
  const load = async () => {
    try {
      const snapshot = readSettings(await apiFetch('/user-settings'))
      cached = {userId, at: Date.now(), snapshot}
      return snapshot
    } catch {
      return getDeviceSettingsSnapshot()
    } finally {
      if (loading === currentLoad) loading = null
    }
  }
  const currentLoad = {userId, answer: load()}
  loading = currentLoad
  return currentLoad.answer
}
