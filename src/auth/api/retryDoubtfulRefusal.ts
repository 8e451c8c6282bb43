import type {ApiFetch} from '../types'
import {ApiError, hasJsonPayload, isServiceAnswer} from './errors'

/** During a deployment, a gateway may answer 403 or 404 in place of the service. */
const isDoubtfulRefusal = (error: unknown) =>
  error instanceof ApiError &&
  (error.status === 404 || (error.status === 403 && !hasJsonPayload(error)))

/**
 * Sends a request. After a doubtful 403 or 404, checks with `readUser` that the service is reachable and
 * repeats the request. The second result counts.
 */
export async function retryDoubtfulRefusal<Reply>(
  send: () => Promise<Reply>,
  readUser: () => Promise<unknown>,
  isDoubtful = isDoubtfulRefusal,
): Promise<Reply> {
  try {
    return await send()
  } catch (error) {
    if (!isDoubtful(error)) throw error
  }
  await readUser().catch((error: unknown) => {
    if (!isServiceAnswer(error) || isDoubtfulRefusal(error))
      throw new TypeError('The service is out of reach', {cause: error})
  })
  return send()
}

export const retryDoubtfulRefusals =
  (apiFetch: ApiFetch): ApiFetch =>
  (path, options) => {
    const {signal, preserveSessionOnUnauthorized} = options ?? {}
    return retryDoubtfulRefusal(
      () => apiFetch(path, options),
      () => apiFetch('/users/me', {signal, preserveSessionOnUnauthorized}),
    )
  }
