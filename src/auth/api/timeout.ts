import {systemClock} from '@/platform/clock'
import type {Clock} from '@/platform/types'
import type {ApiFetch} from '../types'
import {combineAbortSignals} from './request'

/** The default: long enough for AI requests. */
export const AI_TIMEOUT_MS = 180_000
/** For requests without AI, during which the user sees a spinner. */
const SPINNER_TIMEOUT_MS = 60_000

type Timers = Pick<Clock, 'setTimeout' | 'clearTimeout'>

/** Returns a signal that aborts after `ms`. Call `stop` when the work is done. */
export function startAbortTimeout(ms: number, clock: Timers = systemClock) {
  const controller = new AbortController()
  const timer = clock.setTimeout(() => controller.abort(), ms)
  return {
    signal: controller.signal,
    hasPassed: () => controller.signal.aborted,
    stop: () => clock.clearTimeout(timer),
  }
}

/**
 * Aborts requests without a reply, since a phone that changes networks may never get one. Uploads have no
 * timeout, because their duration depends on the file size.
 */
export const enforceTimeout =
  (apiFetch: ApiFetch, clock: Timers = systemClock): ApiFetch =>
  async (path, {timeoutMs = AI_TIMEOUT_MS, ...options} = {}) => {
    if (options.body instanceof FormData) return apiFetch(path, options)
    const timeout = startAbortTimeout(timeoutMs, clock)
    const {signal, dispose} = combineAbortSignals([options.signal, timeout.signal])
    try {
      return await apiFetch(path, {...options, signal})
    } finally {
      timeout.stop()
      dispose()
    }
  }

/** Gives all requests a default timeout of `timeoutMs`. */
export const withTimeout =
  (apiFetch: ApiFetch, timeoutMs = SPINNER_TIMEOUT_MS): ApiFetch =>
  (path, options) =>
    apiFetch(path, {timeoutMs, ...options})
