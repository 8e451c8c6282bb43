import {deviceCrypto} from '@/platform/crypto'
import type {ApiFetch} from '../types'
import {getHttpStatus, isServiceAnswer} from './errors'
import {withTimeout} from './timeout'

/** The user has already waited for the write's own reply. */
const VERIFY_TIMEOUT_MS = 10_000

/** A service that knows these headers applies the writes of one key only once. */
export const idempotencyHeaders = (key: string) => ({'Idempotency-Key': key, 'x-mutation-id': key})

export const createIdempotencyKey = (
  prefix: string,
  createUuid = () => deviceCrypto.randomUUID(),
) => `${prefix}-${createUuid()}`

/** By write, the idempotency keys of those that got no reply. */
export type UnansweredKeys = Map<string, string>

interface SendOnceOptions {
  /**
   * Reads whether the service has applied the write although its reply was lost or failed. Resolves with
   * `false` when it hasn't, otherwise with the reply that was lost, or `true`. Rejects when the replies don't tell.
   */
  findResult?: (read: ApiFetch) => Promise<unknown>
  /**
   * For a write that would do harm if applied twice and can't be looked up: it isn't repeated, and the user
   * who tries again sends the same key.
   */
  unansweredKeys?: UnansweredKeys
}

const isGone = (error: unknown) => [404, 410].includes(getHttpStatus(error) ?? 0)

/**
 * Sends writes that don't go through the outbox. A write that gets no reply may have been applied, so it is
 * repeated once under the same idempotency key. Not every service knows such keys: pass one of the options where
 * a second write would do harm. Each try ends after a minute unless `timeoutMs` names another limit. A read that
 * gets no reply is repeated too.
 */
export const sendOnce =
  (apiFetch: ApiFetch, {findResult, unansweredKeys}: SendOnceOptions = {}): ApiFetch =>
  async (path, options = {}) => {
    const write = JSON.stringify([options.method, path, options.body])
    const key = unansweredKeys?.get(write) ?? createIdempotencyKey('once')
    unansweredKeys?.set(write, key)
    const isWrite = options.method !== undefined && options.method !== 'GET'
    const headers = {
      ...(isWrite && idempotencyHeaders(key)),
      ...(options.headers as object),
    }
    const isDelete = options.method === 'DELETE'
    const read: ApiFetch = async (...request) => {
      const reply = await withTimeout(apiFetch, VERIFY_TIMEOUT_MS)(...request)
      if (typeof reply !== 'object' || reply === null)
        throw new TypeError('The reply holds no record')
      return reply
    }

    for (let isRepeated = false; ; isRepeated = true) {
      try {
        const reply = await withTimeout(apiFetch)(path, {...options, headers})
        unansweredKeys?.delete(write)
        return reply
      } catch (error) {
        const isUnanswered = !isServiceAnswer(error)
        if (isRepeated && isDelete && isGone(error)) return undefined
        const isRefused = !isUnanswered && getHttpStatus(error)! < 500
        if (isRefused && !(isDelete && isGone(error))) throw error
        const result = await findResult?.(read).catch(() => undefined)
        if (result) return result
        const isKnownUnapplied = findResult ? result === false : !unansweredKeys
        if (isRepeated || !isUnanswered || !isKnownUnapplied) throw error
      }
    }
  }
