import {ApiError, getApiErrorCode} from '../api/errors'

export type ConfirmationStatus = 'loading' | 'success' | 'invalid' | 'already' | 'error'

const REFUSED = [400, 401, 404]

/** What a failed confirmation of an address means for the person who opened the link. */
export function getConfirmationErrorStatus(error: unknown): ConfirmationStatus {
  // Somebody else has it already.
  if (getApiErrorCode(error) === 'ADDRESS_TAKEN') return 'error'
  if (error instanceof Error && error.message.toLowerCase().includes('already')) return 'already'
  return error instanceof ApiError && REFUSED.includes(error.status) ? 'invalid' : 'error'
}
