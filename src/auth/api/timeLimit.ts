import {systemClock} from '@/platform/clock'
import type {Clock} from '@/platform/types'
import type {ApiFetch} from '../types'
import {combineAbortSignals} from './request'

export const LIMIT_MS = 60_000
/** How long an AI may think. */
export const AI_LIMIT_MS = 180_000

type Timers = Pick<Clock, 'setTimeout' | 'clearTimeout'>

/** Aborts after `ms`; `stop` it when the work has ended. */
export function startTimeLimit(ms: number, clock: Timers = systemClock) {
  const controller = new AbortController()
  const timer = clock.setTimeout(() => controller.abort(), ms)
  return {
    signal: controller.signal,
    hasPassed: () => controller.signal.aborted,
    stop: () => clock.clearTimeout(timer),
  }
}

/**
 * A phone that changes networks may wait for a reply that never comes, and with it everything that waits
 * for its turn behind the request. `readLimitMs` is for whoever reads lists that may be long. A file takes
 * as long as its size does.
 */
export const withTimeLimit =
  (
    apiFetch: ApiFetch,
    clock: Timers = systemClock,
    readLimitMs = LIMIT_MS,
    writeLimitMs = LIMIT_MS,
  ): ApiFetch =>
  async (path, options) => {
    if (options?.body instanceof FormData) return apiFetch(path, options)
    const ms = (options?.method ?? 'GET') === 'GET' ? readLimitMs : writeLimitMs
    const limit = startTimeLimit(ms, clock)
    const {signal, dispose} = combineAbortSignals([options?.signal, limit.signal])
    try {
      return await apiFetch(path, {...options, signal})
    } finally {
      limit.stop()
      dispose()
    }
  }
