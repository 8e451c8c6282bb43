import {getCalendars, getLocales, useLocales} from 'expo-localization'
import type {DeviceLocale, DeviceLocales} from './types'

/** Each date on the screen asks, and a phone answers slowly: so it is asked once for all that draw together. */
let answered: DeviceLocale[] | undefined

function getLocalesOnce(): DeviceLocale[] {
  if (!answered) {
    answered = getLocales()
    queueMicrotask(() => (answered = undefined))
  }
  return answered
}

export const deviceLocales: DeviceLocales = {
  getLocales: getLocalesOnce,
  getCalendarTimeZone: () => getCalendars()[0]?.timeZone ?? null,
}

/** The device's languages; redraws when the user changes them. */
export const useDeviceLocales = (): DeviceLocale[] => useLocales()
