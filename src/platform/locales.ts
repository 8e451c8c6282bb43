import {getCalendars, getLocales, useLocales} from 'expo-localization'
import type {DeviceLocale, DeviceLocales} from './types'

/**
 * Cached until the current render is done: every date on the screen needs the locale, and the native call
 * is slow.
 */
let cachedLocales: DeviceLocale[] | undefined

function getLocalesOnce(): DeviceLocale[] {
  if (!cachedLocales) {
    cachedLocales = getLocales()
    queueMicrotask(() => (cachedLocales = undefined))
  }
  return cachedLocales
}

export const deviceLocales: DeviceLocales = {
  getLocales: getLocalesOnce,
  getCalendarTimeZone: () => getCalendars()[0]?.timeZone ?? null,
}

/** Returns the device's languages and rerenders when the user changes them. */
export const useDeviceLocales = (): DeviceLocale[] => useLocales()
