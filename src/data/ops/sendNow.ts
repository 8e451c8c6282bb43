import {ApiError, WordedError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {createIdempotencyKey, idempotencyHeaders, isNotFoundError} from '../outbox/send'
import type {StoreCore} from '../store/core'

/**
 * A change that can't wait in the queue. The user is told why it failed, in words: what the network or
 * the session throws is made for developers.
 */
export async function sendNow(
  core: StoreCore,
  method: string,
  path: string,
  body?: object,
  key: string = createIdempotencyKey('now', core.createUuid),
): Promise<unknown> {
  const isCurrent = core.guard()
  // The second try must not be carried out over what somebody else has done since the first.
  const headers = method === 'GET' ? undefined : idempotencyHeaders(key)
  const send = () =>
    core.request(path, {method, headers, ...(body && {body: JSON.stringify(body)})})
  try {
    return await send()
  } catch (error) {
    if (error instanceof ApiError) throw error
    if (!isCurrent()) throw new WordedError(dataCopy.socket.noConnection)
  }
  // Perhaps only the answer got lost, and the service has done already what it was told.
  try {
    return await send()
  } catch (error) {
    if (method === 'DELETE' && isNotFoundError(error)) return undefined
    throw error instanceof ApiError ? error : new WordedError(dataCopy.socket.noConnection)
  }
}
