import {ApiError, isRecord} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {isNonEmptyString} from '@/data/recurrence/rules'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {readStored} from '@/platform/readStored'
import type {Clock, KeyValueStore, Tabs} from '@/platform/types'

type SessionEndReason = 'failed' | 'canceled' | 'unpriced'

type AiUsageReport =
  | {
      requestId: string
      responseId: string
      model: string
      durationSeconds: number
      /** Token usage as counted by the speech service. */
      usage: Record<string, unknown>
    }
  | {requestId: string; durationSeconds: number; reason: SessionEndReason}

interface AiUsageQueueEntry {
  body: AiUsageReport
  /** Number of failed attempts. */
  attempts: number
  queuedAt: string
}

const QUEUE_KEY = 'tandeo.ai-usage.realtime-queue.v1'
const MAX_QUEUE_LENGTH = 50
const MAX_ATTEMPTS = 6

const isEntry = (value: unknown): value is AiUsageQueueEntry =>
  isRecord(value) && typeof value.attempts === 'number' && isRecord(value.body)

const isSame = (one: AiUsageQueueEntry, other: AiUsageQueueEntry) =>
  JSON.stringify(one) === JSON.stringify(other)

/** Returns whether a retry may succeed: no response, a timeout, rate limiting or a server error. */
const isRetryable = (error: unknown) =>
  !(error instanceof ApiError) ||
  error.status === 408 ||
  error.status === 429 ||
  error.status >= 500

const warn = (text: string, ...details: unknown[]) =>
  console.warn(`[Realtime usage] ${text}`, ...details)

interface UsageReporterDependencies {
  keyValueStore: KeyValueStore
  browserTabs: Pick<Tabs, 'runExclusive'>
  clock: Pick<Clock, 'now'>
}

/**
 * Reports the usage of speech sessions to the service. Failed reports are queued on the device and
 * retried with the next session. No function here rejects.
 */
export function createAiUsageReporter({
  keyValueStore,
  browserTabs,
  clock,
}: UsageReporterDependencies) {
  const enqueueWrite = createSerialQueue()
  let isFlushing = false

  async function readQueue() {
    const queue = await readStored(keyValueStore, QUEUE_KEY)
    return Array.isArray(queue) ? queue.filter(isEntry) : []
  }

  /** Updates the queue atomically: one update at a time, across browser tabs. */
  function changeQueue(change: (queue: AiUsageQueueEntry[]) => AiUsageQueueEntry[]) {
    const write = async () => {
      const queue = change(await readQueue()).slice(-MAX_QUEUE_LENGTH)
      if (queue.length > 0) await keyValueStore.setItem(QUEUE_KEY, JSON.stringify(queue))
      else await keyValueStore.removeItem(QUEUE_KEY)
    }
    return enqueueWrite(() => browserTabs.runExclusive(QUEUE_KEY, write)).catch(error =>
      warn('Failed to persist the pending report queue.', error),
    )
  }

  const post = (apiFetch: ApiFetch, report: AiUsageReport) =>
    apiFetch('/ai-usage/realtime', {
      method: 'POST',
      headers: {'Content-Type': 'application/json'},
      body: JSON.stringify(report),
    })

  /** Returns whether the service accepted the report. */
  async function sendAiUsageReport(apiFetch: ApiFetch, report: AiUsageReport): Promise<boolean> {
    try {
      await post(apiFetch, report)
      return true
    } catch (error) {
      if (isRetryable(error)) {
        warn('Queued a report the ledger did not accept yet.', error)
        const queuedAt = new Date(clock.now()).toISOString()
        await changeQueue(queue => [...queue, {body: report, attempts: 1, queuedAt}])
      } else {
        warn('The ledger rejected a report; dropping it.', error)
      }
      return false
    }
  }

  /** Retries a report. Returns the entry to keep in the queue, if any. */
  async function retryEntry(apiFetch: ApiFetch, entry: AiUsageQueueEntry) {
    try {
      await post(apiFetch, entry.body)
      return []
    } catch (error) {
      if (!isRetryable(error)) return []
      const attempts = entry.attempts + 1
      if (attempts < MAX_ATTEMPTS) return [{...entry, attempts}]
      warn('Giving up on a queued report after repeated failures.')
      return []
    }
  }

  async function flushAiUsageReports(apiFetch: ApiFetch): Promise<void> {
    if (isFlushing) return
    isFlushing = true
    for (const entry of await readQueue()) {
      const rest = await retryEntry(apiFetch, entry)
      await changeQueue(queue => queue.flatMap(other => (isSame(other, entry) ? rest : [other])))
    }
    isFlushing = false
  }

  /** Reports the seconds that don't belong to any response. */
  async function reportRealtimeSessionEnd(
    apiFetch: ApiFetch,
    requestId: string | null,
    durationSeconds: number,
    reason: SessionEndReason,
  ): Promise<void> {
    if (!requestId || durationSeconds <= 0) return
    await sendAiUsageReport(apiFetch, {requestId, durationSeconds, reason})
  }

  async function reportRealtimeUsage(
    apiFetch: ApiFetch,
    requestId: string | null,
    response: unknown,
    durationSeconds = 0,
  ): Promise<void> {
    const {id, model, usage} = isRecord(response) ? response : {}
    if (requestId && isNonEmptyString(id) && isNonEmptyString(model) && isRecord(usage)) {
      await sendAiUsageReport(apiFetch, {
        requestId,
        responseId: id,
        model,
        durationSeconds,
        usage,
      })
      return
    }
    warn('Skipped report because response.done is missing ledger fields.', {
      hasRequestId: Boolean(requestId),
      hasResponseId: isNonEmptyString(id),
      hasModel: isNonEmptyString(model),
      hasUsage: isRecord(usage),
    })
    await reportRealtimeSessionEnd(apiFetch, requestId, durationSeconds, 'unpriced')
  }

  return {
    sendAiUsageReport,
    flushAiUsageReports,
    reportRealtimeSessionEnd,
    reportRealtimeUsage,
  }
}

export type AiUsageReporter = ReturnType<typeof createAiUsageReporter>
