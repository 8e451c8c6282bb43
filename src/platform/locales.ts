import {getCalendars, getLocales, useLocales} from 'expo-localization'
import type {DeviceLocale, DeviceLocales} from './types'

export const deviceLocales: DeviceLocales = {
  getLocales: () => getLocales(),
  getCalendarTimeZone: () => getCalendars()[0]?.timeZone ?? null,
}

/** The device's languages; redraws when the user changes them. */
export const useDeviceLocales = (): DeviceLocale[] => useLocales()
