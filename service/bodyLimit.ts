/** What is known of a request before anybody has read it: whether it's worth reading, and how much of it. */
import {serviceError, toErrorReply, ServiceError} from './serviceError'
import type {createRouter} from './router'
import type {BodyLimit, RequestHead} from './types'

const KILOBYTE = 1024
/** A stranger fills in a form; a long note takes some megabytes, a film of a meeting hundreds. */
const largest = {
  ofStrangers: 64 * KILOBYTE,
  record: 16 * KILOBYTE ** 2,
  file: 512 * KILOBYTE ** 2,
}

export const createBodyLimitLookup =
  (
    findRoute: ReturnType<typeof createRouter>,
    /** Throws where nobody is signed in. */
    accountOf: (head: RequestHead) => string,
  ) =>
  (head: RequestHead): BodyLimit => {
    const tooLarge = toErrorReply(serviceError(413, 'The request is too large'))
    try {
      const route = findRoute(head.method, head.path)?.route
      if (!route || route.isPublic) {
        return {userId: '', largestBody: largest.ofStrangers, tooLarge}
      }
      const userId = accountOf(head)
      return {userId, largestBody: largest[route.takesFile ? 'file' : 'record'], tooLarge}
    } catch (error) {
      if (!(error instanceof ServiceError)) throw error
      return {userId: '', largestBody: largest.ofStrangers, tooLarge: toErrorReply(error)}
    }
  }
