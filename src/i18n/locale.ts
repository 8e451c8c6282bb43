import {deviceLocales} from '@/platform/locales'
import type {DeviceLocale} from '@/platform/types'

export const SUPPORTED_APP_LOCALES = ['ru', 'en', 'es'] as const
export type AppLocale = (typeof SUPPORTED_APP_LOCALES)[number]

export const DEFAULT_APP_LOCALE: AppLocale = 'ru'

export const DEFAULT_LANGUAGE_TAG: Record<AppLocale, string> = {
  ru: 'ru-RU',
  en: 'en-US',
  es: 'es-ES',
}

export const isSupportedAppLocale = (code: string | undefined): code is AppLocale =>
  (SUPPORTED_APP_LOCALES as readonly (string | undefined)[]).includes(code)

/** Returns the first supported language in the list, or the default. */
export function resolveAppLocale(codes: readonly (string | null | undefined)[]): AppLocale {
  for (const code of codes) {
    const base = code?.toLowerCase().split('-')[0]
    if (isSupportedAppLocale(base)) return base
  }
  return DEFAULT_APP_LOCALE
}

// If the device API throws, defaults are used.
function getLocalizationLocales(): readonly DeviceLocale[] {
  try {
    return deviceLocales.getLocales()
  } catch {
    return []
  }
}

function getCalendarTimeZone(): string | null {
  try {
    return deviceLocales.getCalendarTimeZone()
  } catch {
    return null
  }
}

const resolveDeviceLanguage = (locales: readonly DeviceLocale[]): AppLocale =>
  resolveAppLocale(locales.map(locale => locale.languageCode))

/** Returns the device's language if it is supported, otherwise the default. */
export const getAppLocale = (): AppLocale => resolveDeviceLanguage(getLocalizationLocales())

/** The language sent in requests: the device's, not the one chosen for the app. */
export const getApiLocale = getAppLocale

/** Returns the locale for formatting dates. It keeps the device's region, such as en-GB. */
export function getDateTimeLocale(): string {
  // Read only once per call, because it is slow on phones and runs for every formatted date.
  const locales = getLocalizationLocales()
  const language = resolveDeviceLanguage(locales)
  const match = locales.find(locale => locale.languageCode?.toLowerCase() === language)
  return match?.languageTag || DEFAULT_LANGUAGE_TAG[language]
}

export const getDeviceTimeZone = (): string =>
  getCalendarTimeZone() || new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
