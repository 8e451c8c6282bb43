import {ApiError, isRecord, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {dataCopy} from '@/data/copy'
import type {Clock} from '@/platform/types'
import type {AiUsageReporter} from './aiUsageReporter'

export interface RealtimeToken {
  /** Short-lived token that opens one speech session. */
  value: string
  /** ID under which the session's usage is reported. */
  requestId: string | null
}

/** Maximum time that flushing old usage reports may delay a session. */
const FLUSH_BUDGET_MS = 2500

interface TokenOptions {
  clock: Clock
  usage: Pick<AiUsageReporter, 'flushAiUsageReports'>
  signal?: AbortSignal
}

/** Replaces network errors, whose messages are for developers, with a message for users. */
export const withNoConnectionError = <Answer>(request: Promise<Answer>): Promise<Answer> =>
  request.catch((error: unknown) => {
    if (error instanceof ApiError || error instanceof UserFacingError) throw error
    throw new UserFacingError(dataCopy.socket.noConnection, {cause: error})
  })

/**
 * Fetches a token for a speech session. Flushes queued usage reports first, because the service is
 * probably reachable now.
 */
export async function fetchRealtimeToken(
  apiFetch: ApiFetch,
  {clock, usage, signal}: TokenOptions,
): Promise<RealtimeToken> {
  await new Promise<void>(resolve => {
    const timer = clock.setTimeout(resolve, FLUSH_BUDGET_MS)
    void usage.flushAiUsageReports(apiFetch).then(() => {
      clock.clearTimeout(timer)
      resolve()
    })
  })
  const reply = await withNoConnectionError(apiFetch('/audio/realtime-token', {signal}))
  const {value, requestId} = isRecord(reply) ? reply : {value: reply}
  if (typeof value !== 'string' || value === '') throw new Error('Realtime token is empty')
  return {value, requestId: (typeof requestId === 'string' && requestId) || null}
}

/** Splits a session's duration between its usage reports. */
export function createRealtimeSessionClock({now}: Pick<Clock, 'now'>) {
  /** The time of the start or of the last call of `take`; null while stopped. */
  let countedFrom: number | null = null
  return {
    start: () => void (countedFrom = now()),
    /** Returns the whole seconds since the last call, or 0 while stopped. */
    take(): number {
      if (countedFrom === null) return 0
      const time = now()
      const seconds = Math.max(0, Math.round((time - countedFrom) / 1000))
      countedFrom = time
      return seconds
    },
    stop: () => void (countedFrom = null),
  }
}
