import {ApiError, isRecord} from '../api/errors'

const CODE = 'AI_CONSENT_REQUIRED'

/** Returns whether the service rejected an AI request because the account has given no consent. */
export function isAiConsentRequiredError(error: unknown): error is ApiError {
  if (!(error instanceof ApiError) || error.status !== 403) return false
  if (error.message.includes(CODE)) return true
  const {payload} = error
  return isRecord(payload) && (payload.code === CODE || payload.error === CODE)
}
