import {ApiError, getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import {todayCopy} from '../copy'

/** What is thrown where no reply came, in the words of browsers, phones and our session. */
const NO_REPLY = /fetch|network|соедин|load failed|SERVER_SESSION_UNAVAILABLE/i

const isWithoutReply = (error: unknown) =>
  error instanceof Error &&
  !(error instanceof ApiError || error instanceof UserFacingError) &&
  NO_REPLY.test(error.message)

/** What the user reads when the service couldn't be asked, or refused. */
export const requestFailureText = (error: unknown, otherwise: string): string =>
  isWithoutReply(error) ? todayCopy.errors.noConnection : getUserFacingMessage(error, otherwise)
