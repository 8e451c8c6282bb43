import {useSyncExternalStore} from 'react'
import {startOfDay} from './dates'
import {minuteClock} from './minuteClock'

const startOfToday = () => startOfDay(new Date(minuteClock.get())).getTime()

/** The start of the day. It changes at midnight, and with it what is due today. */
export const useToday = (): Date =>
  new Date(useSyncExternalStore(minuteClock.subscribe, startOfToday))
