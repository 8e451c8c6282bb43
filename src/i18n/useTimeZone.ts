import {useSyncExternalStore} from 'react'
import {getDeviceTimeZone} from './locale'
import {minuteClock} from './minuteClock'

/** Where the device is; whoever travels with the app open sees the new hours within a minute. */
export const useTimeZone = (): string =>
  useSyncExternalStore(minuteClock.subscribe, getDeviceTimeZone)
