import {systemClock} from '@/platform/clock'
import type {Clock} from '@/platform/types'
import type {ApiFetch} from '../types'
import {combineAbortSignals} from './request'

export const LIMIT_MS = 60_000

/**
 * A phone that changes networks may wait for a reply that never comes, and with it everything that waits
 * for its turn behind the request. `readLimitMs` is for whoever reads lists that may be long. A file takes
 * as long as its size does.
 */
export const withTimeLimit =
  (
    apiFetch: ApiFetch,
    clock: Pick<Clock, 'setTimeout' | 'clearTimeout'> = systemClock,
    readLimitMs = LIMIT_MS,
    writeLimitMs = LIMIT_MS,
  ): ApiFetch =>
  async (path, options) => {
    if (options?.body instanceof FormData) return apiFetch(path, options)
    const limit = new AbortController()
    const ms = (options?.method ?? 'GET') === 'GET' ? readLimitMs : writeLimitMs
    const timer = clock.setTimeout(() => limit.abort(), ms)
    const {signal, dispose} = combineAbortSignals([options?.signal, limit.signal])
    try {
      return await apiFetch(path, {...options, signal})
    } finally {
      clock.clearTimeout(timer)
      dispose()
    }
  }
