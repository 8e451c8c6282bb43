import {useSyncExternalStore} from 'react'
import type {DeviceLocale, DeviceLocales} from './types'

// The package asks for far more than the languages, which takes a slow device a tenth of a second.
let answered: {languages: string; locales: DeviceLocale[]} | undefined

function getLocales(): DeviceLocale[] {
  const languages = navigator.languages.join()
  // The same answer until the user changes them: React redraws for another one.
  if (answered?.languages !== languages) {
    const locales = navigator.languages.map(languageTag => ({
      languageTag,
      languageCode: languageTag.split('-')[0]!,
    }))
    answered = {languages, locales}
  }
  return answered.locales
}

export const deviceLocales: DeviceLocales = {
  getLocales,
  getCalendarTimeZone: () => new Intl.DateTimeFormat().resolvedOptions().timeZone,
}

function subscribe(listener: () => void) {
  addEventListener('languagechange', listener)
  return () => removeEventListener('languagechange', listener)
}

/** The device's languages; redraws when the user changes them. */
export const useDeviceLocales = (): DeviceLocale[] => useSyncExternalStore(subscribe, getLocales)
