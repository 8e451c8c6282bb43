import {useSyncExternalStore} from 'react'
import type {DeviceLocale, DeviceLocales} from './types'

// Replaces expo-localization, which reads many more settings and takes 0.1 s on a slow device.
let cached: {languages: string; locales: DeviceLocale[]} | undefined

function getLocales(): DeviceLocale[] {
  const languages = navigator.languages.join()
  // `useSyncExternalStore` needs a stable reference, or it would rerender forever.
  if (cached?.languages !== languages) {
    const locales = navigator.languages.map(languageTag => ({
      languageTag,
      languageCode: languageTag.split('-')[0]!,
    }))
    cached = {languages, locales}
  }
  return cached.locales
}

export const deviceLocales: DeviceLocales = {
  getLocales,
  getCalendarTimeZone: () => new Intl.DateTimeFormat().resolvedOptions().timeZone,
}

function subscribe(listener: () => void) {
  addEventListener('languagechange', listener)
  return () => removeEventListener('languagechange', listener)
}

/** Returns the device's languages and rerenders when the user changes them. */
export const useDeviceLocales = (): DeviceLocale[] => useSyncExternalStore(subscribe, getLocales)
