import type {Clock} from './types'

const FIRST_MS = 10_000
/** What always fails must not be asked for every few seconds. */
const LONGEST_MS = 5 * 60_000

/** Tries again what has failed, after growing pauses. */
export function createRetryScheduler(
  run: () => void,
  clock: Pick<Clock, 'setTimeout' | 'clearTimeout'>,
) {
  let pause = FIRST_MS
  let timer: unknown
  const stop = () => clock.clearTimeout(timer)
  return {
    scheduleRetry: () => {
      stop()
      timer = clock.setTimeout(run, pause)
      pause = Math.min(pause * 2, LONGEST_MS)
    },
    reset: () => {
      stop()
      pause = FIRST_MS
    },
    stop,
  }
}
