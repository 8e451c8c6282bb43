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

/** Returns which error the form shows. Only a reply of the service can mean a wrong email or password. */
export function getSignInErrorCode(error: unknown): SignInErrorCode {
  // A lost connection throws a TypeError. A response without a token comes from a proxy or captive portal.
  if (error instanceof TypeError || error instanceof UserFacingError) return 'noAnswer'
  if (!(error instanceof ApiError)) return 'notStored'
  if (error.status >= 500) return 'outOfOrder'
  return error.status === 429 ? 'tooManyTries' : 'loginFailed'
}

/** The service rejects a correct password with a 401 while the email is unverified. */
export const isUnverifiedEmailError = (error: unknown): boolean =>
  error instanceof ApiError &&
  error.status === 401 &&
  error.message.toLowerCase().includes('verified')
