import {useSyncExternalStore} from 'react'
import {getDeviceTimeZone} from './locale'
import {minuteClock} from './minuteClock'

let cached = {at: Number.NaN, zone: ''}

/** Reads the time zone once a minute, because the device API is slow. */
function readZone(): string {
  const at = minuteClock.get()
  if (cached.at !== at) cached = {at, zone: getDeviceTimeZone()}
  return cached.zone
}

/** Returns the device's time zone and rerenders within a minute after it changes. */
export const useTimeZone = (): string => useSyncExternalStore(minuteClock.subscribe, readZone)
