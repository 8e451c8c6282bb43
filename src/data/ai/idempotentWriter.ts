import type {ApiFetch} from '@/auth/types'
import {createIdempotencyKey, idempotencyHeaders} from '../flush/send'
import type {StoreCore} from '../store/core'

/**
 * For writes that don't wait in the queue: while no reply has come, the same one tried again, by the user
 * or by the browser itself, carries the same key, and the service carries it out once.
 */
export function createIdempotentWriter(
  {createUuid, onReset, request}: Pick<StoreCore, 'createUuid' | 'onReset' | 'request'>,
  prefix: string,
) {
  const unanswered = new Map<string, string>()
  onReset(() => unanswered.clear())
  return async <Reply>(write: object, send: (request: ApiFetch) => Promise<Reply>) => {
    const wanted = JSON.stringify(write)
    const key = unanswered.get(wanted) ?? createIdempotencyKey(prefix, createUuid)
    unanswered.set(wanted, key)
    const headers = idempotencyHeaders(key)
    const reply = await send((path, options) => request(path, {...options, headers}))
    unanswered.delete(wanted)
    return reply
  }
}
