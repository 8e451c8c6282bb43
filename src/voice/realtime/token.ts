import {ApiError, isRecord, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {dataCopy} from '@/data/copy'
import type {Clock} from '@/platform/types'
import type {AiUsageReporter} from './aiUsageReporter'

export interface RealtimeToken {
  /** Opens one session with the speech service, for a short while. */
  value: string
  /** Under it the service accounts for the session. */
  requestId: string | null
}

/** How long older reports may hold up a session. */
const FLUSH_BUDGET_MS = 2500

interface TokenNeeds {
  clock: Clock
  usage: Pick<AiUsageReporter, 'flushAiUsageReports'>
  signal?: AbortSignal
}

/** What the network and the session throw when no answer comes is made for developers. */
export const withNoConnectionError = <Answer>(request: Promise<Answer>): Promise<Answer> =>
  request.catch((error: unknown) => {
    if (error instanceof ApiError || error instanceof UserFacingError) throw error
    throw new UserFacingError(dataCopy.socket.noConnection, {cause: error})
  })

/** The reports that are still due go first; a new session is the moment at which the service is there. */
export async function fetchRealtimeToken(
  apiFetch: ApiFetch,
  {clock, usage, signal}: TokenNeeds,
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

/** Shares out a session's seconds between its reports. */
export function createRealtimeSessionClock({now}: Pick<Clock, 'now'>) {
  let startedAt: number | null = null
  let takenMs = 0
  return {
    start() {
      startedAt = now()
      takenMs = 0
    },
    /** Whole seconds since it was last asked; none while it doesn't run. */
    take(): number {
      if (startedAt === null) return 0
      const elapsedMs = Math.max(0, now() - startedAt)
      const seconds = Math.max(0, Math.round((elapsedMs - takenMs) / 1000))
      takenMs = elapsedMs
      return seconds
    },
    stop: () => void (startedAt = null),
  }
}
