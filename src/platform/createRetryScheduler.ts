import type {Clock} from './types'

const INITIAL_DELAY_MS = 10_000
const MAX_DELAY_MS = 5 * 60_000

/** Retries `run` with exponential backoff. */
export function createRetryScheduler(
  run: () => void,
  clock: Pick<Clock, 'setTimeout' | 'clearTimeout'>,
) {
  let delay = INITIAL_DELAY_MS
  let timer: unknown
  const stop = () => clock.clearTimeout(timer)
  return {
    scheduleRetry: () => {
      stop()
      timer = clock.setTimeout(run, delay)
      delay = Math.min(delay * 2, MAX_DELAY_MS)
    },
    reset: () => {
      stop()
      delay = INITIAL_DELAY_MS
    },
    stop,
  }
}
