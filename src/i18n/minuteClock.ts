import {useSyncExternalStore} from 'react'

const MINUTE_MS = 60_000
/** Some timers fire a little early, and the minute has to be over. */
const AFTER_THE_MINUTE_MS = 25

/** Ticks just after each whole minute, as long as anybody listens. */
export function createMinuteClock() {
  let now = Date.now()
  let firstTick: ReturnType<typeof setTimeout> | undefined
  let ticks: ReturnType<typeof setInterval> | undefined
  const listeners = new Set<() => void>()

  const tick = () => {
    now = Date.now()
    listeners.forEach(listener => listener())
  }
  const start = () => {
    now = Date.now()
    firstTick = setTimeout(
      () => {
        firstTick = undefined
        ticks = setInterval(tick, MINUTE_MS)
        tick()
      },
      MINUTE_MS - (now % MINUTE_MS) + AFTER_THE_MINUTE_MS,
    )
  }
  const stop = () => {
    clearTimeout(firstTick)
    clearInterval(ticks)
    firstTick = undefined
    ticks = undefined
  }

  return {
    get: () => now,
    /** For a time that was set just now: counted from the last minute, it would lie a minute too far. */
    renew: tick,
    subscribe: (listener: () => void) => {
      listeners.add(listener)
      if (firstTick === undefined && ticks === undefined) start()
      return () => {
        listeners.delete(listener)
        if (listeners.size === 0) stop()
      }
    },
  }
}

export const minuteClock = createMinuteClock()

/** One clock for every row on the screen, so that their labels agree and change together. */
export const useTaskCardNow = (): number =>
  useSyncExternalStore(minuteClock.subscribe, minuteClock.get)
