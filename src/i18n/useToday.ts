import {useSyncExternalStore} from 'react'
import {startOfDay} from './dates'
import {minuteClock} from './minuteClock'

const startOfToday = () => startOfDay(new Date(minuteClock.get())).getTime()

/** Returns the start of the current day and rerenders at midnight. */
export const useToday = (): Date =>
  new Date(useSyncExternalStore(minuteClock.subscribe, startOfToday))
