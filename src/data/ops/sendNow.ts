import {ApiError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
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
  try {
    return await core.request(path, {
      method,
      ...(headers && {headers}),
      ...(body && {body: JSON.stringify(body)}),
    })
  } catch (error) {
    throw error instanceof ApiError ? error : new Error(dataCopy.socket.noConnection)
  }
}
