import {useSyncExternalStore} from 'react'
import {createStore} from '@/platform/createStore'
import {MINUTE_MS} from './units'

/** Some timers fire a little early, and the minute has to be over. */
const AFTER_THE_MINUTE_MS = 25

/** Ticks just after each whole minute, as long as anybody listens. */
export function createMinuteClock() {
  const now = createStore(Date.now())
  let firstTick: ReturnType<typeof setTimeout> | undefined
  let ticks: ReturnType<typeof setInterval> | undefined
  let watching = 0

  const tick = () => now.set(Date.now())
  const start = () => {
    tick()
    firstTick = setTimeout(
      () => {
        firstTick = undefined
        ticks = setInterval(tick, MINUTE_MS)
        tick()
      },
      MINUTE_MS - (now.get() % MINUTE_MS) + AFTER_THE_MINUTE_MS,
    )
  }
  const stop = () => {
    clearTimeout(firstTick)
    clearInterval(ticks)
    firstTick = undefined
    ticks = undefined
  }

  return {
    get: now.get,
    /** For a time that was set just now: counted from the last minute, it would lie a minute too far. */
    renew: tick,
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
