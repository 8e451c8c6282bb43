import {ApiError, getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import {todayCopy} from '../copy'

/** Matches the network error messages of browsers, React Native and our session. */
const NETWORK_ERROR_MESSAGE = /fetch|network|соедин|load failed|SERVER_SESSION_UNAVAILABLE/i

const isNetworkError = (error: unknown) =>
  error instanceof Error &&
  !(error instanceof ApiError || error instanceof UserFacingError) &&
  NETWORK_ERROR_MESSAGE.test(error.message)

/**
 * Returns the error message for the user: no connection, the service's own message, or the
 * fallback.
 */
export const requestFailureText = (error: unknown, fallback: string): string =>
  isNetworkError(error) ? todayCopy.errors.noConnection : getUserFacingMessage(error, fallback)
