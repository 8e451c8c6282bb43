import type {Clock} from '@/platform/types'

/** Waits until all promises that don't depend on a timer have settled. */
export const flushPromises = async () => {
  for (let round = 0; round < 5; round += 1) {
    await new Promise(resolve => setImmediate(resolve))
  }
}

/**
 * Returns a promise that never settles, for the pending operations of a killed app. A promise that all share
 * would keep the data of every test run in memory.
 */
export const neverSettle = () => new Promise<never>(() => {})

/** Creates a clock that only moves when the test advances it. */
export function createVirtualClock(start = '2025-03-10T09:00:00.000Z') {
  let now = Date.parse(start)
  let count = 0
  const timers = new Map<number, {at: number; callback: () => void}>()

  const clock: Clock = {
    now: () => now,
    setTimeout(callback, ms) {
      count += 1
      timers.set(count, {at: now + Math.max(0, ms), callback})
      return count
    },
    clearTimeout: timer => void timers.delete(timer as number),
  }
  return {
    ...clock,
    /**
     * Runs all timers that are due, in order. After each one it waits for its promises and calls `afterEach`.
     */
    async advance(ms: number, afterEach = () => {}) {
      const end = now + ms
      await flushPromises()
      afterEach()
      for (;;) {
        const [next] = [...timers].sort(([, left], [, right]) => left.at - right.at)
        if (!next || next[1].at > end) break
        timers.delete(next[0])
        now = Math.max(now, next[1].at)
        next[1].callback()
        await flushPromises()
        afterEach()
      }
      now = end
    },
  }
}
