import {ApiError, UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {createIdempotencyKey, idempotencyHeaders, isNotFoundError} from '../flush/send'
import type {StoreCore} from '../store/core'

/**
 * A change that can't wait in the queue. The user is told why it failed, in words: what the network or
 * the session throws is made for developers.
 */
export async function requestWithRetry(
  core: StoreCore,
  method: string,
  path: string,
  /** Made for each try where it depends on the time zone, which the request names. */
  body?: object | (() => object),
  key: string = createIdempotencyKey('now', core.createUuid),
): Promise<unknown> {
  const isCurrent = core.createFreshnessCheck()
  // The second try must not be carried out over what somebody else has done since the first.
  const headers = method === 'GET' ? undefined : idempotencyHeaders(key)
  const send = () => {
    const said = typeof body === 'function' ? (body as () => object)() : body
    return core.request(path, {method, headers, ...(said && {body: JSON.stringify(said)})})
  }
  try {
    return await send()
  } catch (error) {
    if (error instanceof ApiError) throw error
    if (!isCurrent()) throw new UserFacingError(dataCopy.socket.noConnection)
  }
  // Perhaps only the answer got lost, and the service has done already what it was told.
  try {
    return await send()
  } catch (error) {
    if (method === 'DELETE' && isNotFoundError(error)) return undefined
    throw error instanceof ApiError ? error : new UserFacingError(dataCopy.socket.noConnection)
  }
}
