/** Checks the session and the size limit before a request's body is read. */
import {serviceError, toErrorReply, ServiceError} from './serviceError'
import type {createRouter} from './router'
import type {BodyLimit, RequestHead} from './types'

const KILOBYTE = 1024
/** Public routes take small forms, a long note some megabytes, a recorded meeting hundreds. */
const maxBytes = {
  publicRoute: 64 * KILOBYTE,
  record: 16 * KILOBYTE ** 2,
  file: 512 * KILOBYTE ** 2,
}

export const createBodyLimitLookup =
  (
    findRoute: ReturnType<typeof createRouter>,
    /** Returns the user ID. Throws without a valid session. */
    authenticate: (head: RequestHead) => string,
  ) =>
  (head: RequestHead): BodyLimit => {
    const tooLarge = toErrorReply(serviceError(413, 'The request is too large'))
    try {
      const route = findRoute(head.method, head.path)?.route
      if (!route || route.isPublic) {
        return {userId: '', maxBodyBytes: maxBytes.publicRoute, tooLarge}
      }
      const userId = authenticate(head)
      return {userId, maxBodyBytes: maxBytes[route.takesFile ? 'file' : 'record'], tooLarge}
    } catch (error) {
      if (!(error instanceof ServiceError)) throw error
      return {userId: '', maxBodyBytes: maxBytes.publicRoute, tooLarge: toErrorReply(error)}
    }
  }
