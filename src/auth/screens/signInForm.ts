import {ApiError, getServiceMessage} from '../api/errors'

export type AuthMode = 'options' | 'login' | 'register' | 'verifyEmail' | 'unverifiedEmail'

export const getRegistrationFailureReason = (error: unknown) =>
  !(error instanceof ApiError)
    ? 'network_or_unknown'
    : error.status >= 500
      ? 'server_error'
      : 'request_rejected'

export type SignInFault = 'loginFailed' | 'noAnswer' | 'outOfOrder' | 'tooManyTries'

/** Only the service itself can have found the address or the password wrong. */
export function getSignInFault(error: unknown): SignInFault {
  if (!(error instanceof ApiError)) return 'noAnswer'
  if (error.status >= 500) return 'outOfOrder'
  if (getServiceMessage(error) === null) return 'noAnswer'
  return error.status === 429 ? 'tooManyTries' : 'loginFailed'
}

/** The service refuses a right password too while the address is unconfirmed. */
export const isUnverifiedEmailError = (error: unknown): boolean =>
  error instanceof ApiError &&
  error.status === 401 &&
  error.message.toLowerCase().includes('verified')
