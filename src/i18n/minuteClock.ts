import {useSyncExternalStore} from 'react'
import {appState} from '@/platform/appState'
import {createStore} from '@/platform/createStore'
import type {AppStateSource} from '@/platform/types'
import {MINUTE_MS} from './units'

/** Added because some timers fire slightly early, before the minute has ended. */
const TIMER_TOLERANCE_MS = 25

/** Updates just after each full minute while it has subscribers. */
export function createMinuteClock(app: AppStateSource = appState) {
  const now = createStore(Date.now())
  let timer: ReturnType<typeof setTimeout> | undefined
  let unsubscribeFromApp = () => {}
  let subscriberCount = 0

  function tick() {
    clearTimeout(timer)
    now.set(Date.now())
    timer = setTimeout(tick, MINUTE_MS - (now.get() % MINUTE_MS) + TIMER_TOLERANCE_MS)
  }
  const start = () => {
    tick()
    // Phones suspend timers while they sleep, so update when the app returns to the foreground.
    unsubscribeFromApp = app.subscribe(state => {
      if (state === 'active') tick()
    })
  }
  const stop = () => {
    clearTimeout(timer)
    unsubscribeFromApp()
  }

  return {
    get: now.get,
    /**
     * Updates the clock at once. Call it after setting a time relative to now, since `get` may be up to a
     * minute old.
     */
    renew: () => now.set(Date.now()),
    subscribe: (listener: () => void) => {
      if (subscriberCount++ === 0) start()
      const unsubscribe = now.subscribe(listener)
      return () => {
        unsubscribe()
        if (--subscriberCount === 0) stop()
      }
    },
  }
}

export const minuteClock = createMinuteClock()

/** Returns the current minute. All rows share one clock, so their labels change together. */
export const useTaskCardNow = (): number =>
  useSyncExternalStore(minuteClock.subscribe, minuteClock.get)
