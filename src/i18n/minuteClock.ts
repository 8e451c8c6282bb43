import {useSyncExternalStore} from 'react'
import {appState} from '@/platform/appState'
import {createStore} from '@/platform/createStore'
import type {AppStateSource} from '@/platform/types'
import {MINUTE_MS} from './units'

/** Some timers fire a little early, and the minute has to be over. */
const AFTER_THE_MINUTE_MS = 25

/** Ticks just after each whole minute, as long as anybody listens. */
export function createMinuteClock(app: AppStateSource = appState) {
  const now = createStore(Date.now())
  let timer: ReturnType<typeof setTimeout> | undefined
  let stopFollowing = () => {}
  let watching = 0

  function tick() {
    clearTimeout(timer)
    now.set(Date.now())
    timer = setTimeout(tick, MINUTE_MS - (now.get() % MINUTE_MS) + AFTER_THE_MINUTE_MS)
  }
  const start = () => {
    tick()
    // Timers stand still while a phone sleeps.
    stopFollowing = app.subscribe(state => {
      if (state === 'active') tick()
    })
  }
  const stop = () => {
    clearTimeout(timer)
    stopFollowing()
  }

  return {
    get: now.get,
    /** For a time that was set just now: counted from the last minute, it would lie a minute too far. */
    renew: () => now.set(Date.now()),
    subscribe: (listener: () => void) => {
      if (watching++ === 0) start()
      const leave = now.subscribe(listener)
      return () => {
        leave()
        if (--watching === 0) stop()
      }
    },
  }
}

export const minuteClock = createMinuteClock()

/** One clock for every row on the screen, so that their labels agree and change together. */
export const useTaskCardNow = (): number =>
  useSyncExternalStore(minuteClock.subscribe, minuteClock.get)
