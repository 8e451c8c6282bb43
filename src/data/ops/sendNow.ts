import {ApiError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {isNotFoundError} from '../outbox/send'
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
  headers?: Record<string, string>,
): Promise<unknown> {
  const isCurrent = core.guard()
  const send = () =>
    core.request(path, {
      method,
      ...(headers && {headers}),
      ...(body && {body: JSON.stringify(body)}),
    })
  try {
    return await send()
  } catch (error) {
    if (error instanceof ApiError) throw error
    // A create without a key of its own would be carried out twice.
    const isRepeatable = method !== 'POST' || headers !== undefined
    if (!isRepeatable || !isCurrent()) throw new Error(dataCopy.socket.noConnection)
  }
  // Perhaps only the answer got lost, and the service has done already what it was told.
  try {
    return await send()
  } catch (error) {
    if (method === 'DELETE' && isNotFoundError(error)) return undefined
    throw error instanceof ApiError ? error : new Error(dataCopy.socket.noConnection)
  }
}
