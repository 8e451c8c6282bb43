import {ApiError, getApiErrorCode} from '../api/errors'

export type ConfirmationStatus = 'loading' | 'success' | 'invalid' | 'already' | 'error'

const INVALID_LINK_STATUSES = [400, 401, 404]

/** Returns the status to show for a failed email verification. */
export function getConfirmationErrorStatus(error: unknown): ConfirmationStatus {
  // The address belongs to another account.
  if (getApiErrorCode(error) === 'ADDRESS_TAKEN') return 'error'
  if (error instanceof Error && error.message.toLowerCase().includes('already')) return 'already'
  return error instanceof ApiError && INVALID_LINK_STATUSES.includes(error.status)
    ? 'invalid'
    : 'error'
}
