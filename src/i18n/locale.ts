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

/** The first language of the list that the app speaks. The list's order decides, never ours. */
export function resolveAppLocale(codes: readonly (string | null | undefined)[]): AppLocale {
  for (const code of codes) {
    const base = code?.toLowerCase().split('-')[0]
    if (isSupportedAppLocale(base)) return base
  }
  return DEFAULT_APP_LOCALE
}

// A device that can't say its languages or its zone is no reason to fail: there is a default.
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

const spokenLanguage = (locales: readonly DeviceLocale[]): AppLocale =>
  resolveAppLocale(locales.map(locale => locale.languageCode))

/** The language of the device, as far as the app speaks it. */
export const getAppLocale = (): AppLocale => spokenLanguage(getLocalizationLocales())

/** The language named in requests: the device's, whichever one the texts are in. */
export const getApiLocale = getAppLocale

/** The tag that dates and times are formatted with: the device's own, so that en-GB stays en-GB. */
export function getDateTimeLocale(): string {
  // Asked once: each date that is written comes here, and the phone answers slowly.
  const locales = getLocalizationLocales()
  const language = spokenLanguage(locales)
  const match = locales.find(locale => locale.languageCode?.toLowerCase() === language)
  return match?.languageTag || DEFAULT_LANGUAGE_TAG[language]
}

export const getDeviceTimeZone = (): string =>
  getCalendarTimeZone() || new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
