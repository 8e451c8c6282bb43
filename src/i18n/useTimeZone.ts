import {useSyncExternalStore} from 'react'
import {getDeviceTimeZone} from './locale'
import {minuteClock} from './minuteClock'

let known = {at: Number.NaN, zone: ''}

/** A phone answers slowly, so it is asked once a minute. */
function readZone(): string {
  const at = minuteClock.get()
  if (known.at !== at) known = {at, zone: getDeviceTimeZone()}
  return known.zone
}

/** Where the device is; whoever travels with the app open sees the new hours within a minute. */
export const useTimeZone = (): string => useSyncExternalStore(minuteClock.subscribe, readZone)
