import {systemClock} from '@/platform/clock'
import type {Clock} from '@/platform/types'
import type {ApiFetch} from '../types'
import {combineAbortSignals} from './request'

/** The default: long enough for an AI to think. */
export const AI_TIMEOUT_MS = 180_000
/** For requests that show a spinner and need no AI. */
const SPINNER_TIMEOUT_MS = 60_000

type Timers = Pick<Clock, 'setTimeout' | 'clearTimeout'>

/** Aborts its signal after `ms`. Call `stop` when the work has ended. */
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
 * Aborts requests that get no reply, since a phone that changes networks may wait for one that never
 * comes. An upload has no timeout: it takes as long as the file is large.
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

/** Requests that end after `timeoutMs` unless their options name another timeout. */
export const withTimeout =
  (apiFetch: ApiFetch, timeoutMs = SPINNER_TIMEOUT_MS): ApiFetch =>
  (path, options) =>
    apiFetch(path, {timeoutMs, ...options})
