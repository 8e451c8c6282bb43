import {ApiError, UserFacingError} from '../api/errors'

export type AuthMode = 'options' | 'login' | 'register' | 'verifyEmail' | 'unverifiedEmail'

export const getRegistrationFailureReason = (error: unknown) =>
  !(error instanceof ApiError)
    ? 'network_or_unknown'
    : error.status >= 500
      ? 'server_error'
      : 'request_rejected'

export type SignInErrorCode =
  | 'loginFailed'
  | 'noAnswer'
  | 'notStored'
  | 'outOfOrder'
  | 'tooManyTries'

/** Only the service itself can have found the address or the password wrong. */
export function getSignInErrorCode(error: unknown): SignInErrorCode {
  // A line that fails throws a TypeError, and a reply without a token is somebody else's page.
  if (error instanceof TypeError || error instanceof UserFacingError) return 'noAnswer'
  if (!(error instanceof ApiError)) return 'notStored'
  if (error.status >= 500) return 'outOfOrder'
  return error.status === 429 ? 'tooManyTries' : 'loginFailed'
}

/** The service refuses a right password too while the address is unconfirmed. */
export const isUnverifiedEmailError = (error: unknown): boolean =>
  error instanceof ApiError &&
  error.status === 401 &&
  error.message.toLowerCase().includes('verified')
