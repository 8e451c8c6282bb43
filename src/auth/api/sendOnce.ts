import {deviceCrypto} from '@/platform/crypto'
import type {ApiFetch} from '../types'
import {getHttpStatus, isServiceAnswer} from './errors'
import {withTimeout} from './timeout'

/**
 * Timeout for checking whether a write without a reply was applied. Short, because the user has already waited for the
 * reply.
 */
const VERIFY_TIMEOUT_MS = 10_000

/** A service that supports these headers applies writes with the same key only once. */
export const idempotencyHeaders = (key: string) => ({'Idempotency-Key': key, 'x-mutation-id': key})

export const createIdempotencyKey = (
  prefix: string,
  createUuid = () => deviceCrypto.randomUUID(),
) => `${prefix}-${createUuid()}`

/**
 * Reads whether the service has applied a write although its reply was lost. Resolves with false if it
 * hasn't, otherwise with the lost reply or `true`. Rejects if that can't be determined.
 */
type FindResult = (read: ApiFetch) => Promise<unknown>

/** The writes without a reply, each with what its first attempt was sent with. */
export type UnansweredWrites = Map<string, {key: string; findResult?: FindResult}>

interface SendOnceOptions {
  findResult?: FindResult
  /**
   * For a write that must not be applied twice. Without `findResult` it isn't retried automatically. If the
   * user tries again, the result of the first attempt is looked up, and the same key is sent.
   */
  unansweredWrites?: UnansweredWrites
}

const isGone = (error: unknown) => [404, 410].includes(getHttpStatus(error) ?? 0)

/**
 * Sends writes that bypass the outbox. A write without a reply may have been applied, so it is retried once
 * with the same idempotency key. Not every service supports these keys: pass one of the options if a second
 * write would do harm. A read without a reply is retried, too. Each attempt times out after a minute unless
 * `timeoutMs` is set.
 */
export const sendOnce =
  (apiFetch: ApiFetch, {unansweredWrites, ...first}: SendOnceOptions = {}): ApiFetch =>
  async (path, options = {}) => {
    const write = JSON.stringify([options.method, path, options.body])
    const earlier = unansweredWrites?.get(write)
    const attempt = earlier ?? {key: createIdempotencyKey('once'), ...first}
    const {key, findResult} = attempt
    unansweredWrites?.set(write, attempt)
    const isWrite = options.method !== undefined && options.method !== 'GET'
    const headers = {
      ...(isWrite && idempotencyHeaders(key)),
      ...(options.headers as object),
    }
    const isDelete = options.method === 'DELETE'
    const read: ApiFetch = async (...request) => {
      const reply = await withTimeout(apiFetch, VERIFY_TIMEOUT_MS)(...request)
      // `null` is an empty list.
      if (typeof reply !== 'object') throw new TypeError('The reply holds no record')
      return reply
    }
    const findReply = async () => {
      const result = await findResult?.(read).catch(() => undefined)
      if (result) unansweredWrites?.delete(write)
      return result
    }

    const earlierReply = earlier && (await findReply())
    if (earlierReply) return earlierReply
    for (let isRepeated = false; ; isRepeated = true) {
      try {
        const reply = await withTimeout(apiFetch)(path, {...options, headers})
        unansweredWrites?.delete(write)
        return reply
      } catch (error) {
        const isUnanswered = !isServiceAnswer(error)
        if (isRepeated && isDelete && isGone(error)) return undefined
        const isRefused = !isUnanswered && getHttpStatus(error)! < 500
        if (isRefused && !(isDelete && isGone(error))) {
          if (!earlier && !isRepeated) unansweredWrites?.delete(write)
          throw error
        }
        const result = await findReply()
        if (result) return result
        const isKnownUnapplied = findResult ? result === false : !unansweredWrites
        if (isRepeated || !isUnanswered || !isKnownUnapplied) throw error
      }
    }
  }
