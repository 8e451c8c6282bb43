import type {ApiFetch} from '../types'
import {ApiError, hasJsonPayload, isServiceAnswer} from './errors'

/** While the service is being redeployed, a gateway may answer for it that it knows no such address. */
const isDoubtfulRefusal = (error: unknown) =>
  error instanceof ApiError &&
  (error.status === 404 || (error.status === 403 && !hasJsonPayload(error)))

/**
 * Sends a request. A doubtful refusal counts only if the service answers `readUser` and then refuses the
 * repeated request alike.
 */
export async function confirmRefusal<Reply>(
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

export const confirmRefusals =
  (apiFetch: ApiFetch): ApiFetch =>
  (path, options) =>
    confirmRefusal(
      () => apiFetch(path, options),
      () => apiFetch('/users/me', {signal: options?.signal}),
    )
