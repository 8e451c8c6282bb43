import {ApiError} from '../api/errors'

export type AuthMode = 'options' | 'login' | 'register' | 'verifyEmail' | 'unverifiedEmail'

export const getRegistrationFailureReason = (error: unknown) =>
  !(error instanceof ApiError)
    ? 'network_or_unknown'
    : error.status >= 500
      ? 'server_error'
      : 'request_rejected'

/** The service refuses a right password too while the address is unconfirmed. */
export const isUnverifiedEmailError = (error: unknown): boolean =>
  error instanceof ApiError &&
  error.status === 401 &&
  error.message.toLowerCase().includes('verified')
