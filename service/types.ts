/**
 * The service's interfaces. `createService` handles plain requests and emits events. HTTP and Socket.IO are
 * thin layers on top of it, and tests call it directly with a clock of their own.
 */
import type {DatabaseSync} from 'node:sqlite'

export interface ServiceOptions {
  /** A file, or ":memory:". */
  databasePath: string
  /** Milliseconds since the epoch. */
  now: () => number
  /** Source of IDs, salts and tokens. */
  randomBytes: (count: number) => Uint8Array
  /** The service's own origin, for links and redirects. */
  origin: string
  /** The web app's origin, for links in mails. The default is `origin`. */
  webOrigin?: string
  accessTokenLifetimeMs?: number
  /** Makes password hashing fast. Only for tests. */
  hasCheapPasswordHashes?: boolean
  /** Called with every mail. Mails contain sign-in links, so they aren't stored in the database. */
  onMail?: (mail: Mail) => void
  /**
   * Called when a handler throws an unexpected error. The client gets a 500. The default prints to the
   * console.
   */
  onError?: (error: unknown, request: Pick<ServiceRequest, 'method' | 'path'>) => void
  /** Enables the commands with which tests control the service (testControl.ts). */
  control?: boolean
}

export interface Mail {
  to: string
  subject: string
  text: string
  link?: string
  sentAt: string
}

/** The value of a form's file field in `ServiceRequest.body`. */
export interface UploadedFile {
  name: string
  type: string
  bytes: Uint8Array
}

export interface ServiceRequest {
  method: string
  /** Still URL-encoded, for example "/tasks/series/x/occurrences/2024-05-01T07%3A00%3A00.000Z". */
  path: string
  query: URLSearchParams
  /** The names are in lower case. */
  headers: Record<string, string | undefined>
  body: unknown
}

export interface ServiceReply {
  status: number
  /** Sent as JSON, except for pages and files. A `StreamedBody` is sent in chunks. */
  body?: unknown
  headers?: Record<string, string>
  /** Delays the reply. Set by the test control. */
  delayMs?: number
}

export type ServiceLocale = 'ru' | 'en' | 'es'

/**
 * Runs slow work within a transaction. For asynchronous callers, the transaction is rolled back so that other
 * requests can run, and the handler is called again when the work is done. `name` identifies the work within
 * the request.
 */
export type RunSlowWork = <Result>(
  name: string,
  work: {runSync: () => Result; runAsync: () => Promise<Result>},
) => Result

export interface Passwords {
  hash: (password: string) => string
  /** Takes equally long without a hash, so that the response time doesn't reveal who has an account. */
  verify: (password: string, hash: string | null, options?: {hasPriority: boolean}) => boolean
}

/** The context of a route's handler. To refuse a request, throw `serviceError(status, message, code?)`. */
export interface RequestContext {
  db: DatabaseSync
  now: () => number
  newId: () => string
  randomBytes: (count: number) => Uint8Array
  request: ServiceRequest
  /** The path's parameters, decoded. */
  params: Record<string, string>
  /** The signed-in user, or "" on a public route. */
  userId: string
  /** The device session of the request, or "" without one. */
  sessionId: string
  /**
   * The time zone from the X-Timezone header, otherwise "UTC". For socket events, from the user's settings.
   */
  timeZone: string
  /** The language from the X-Locale header, otherwise "ru". */
  locale: ServiceLocale
  /**
   * Sends a realtime event to all connections of these users, after the commit. `except` is the connection
   * that caused it.
   */
  push: (
    userIds: readonly string[],
    event: string,
    payload: unknown,
    except?: Pick<Connection, 'id'>,
  ) => void
  /** Sends a mail after the commit. */
  mail: (mail: Omit<Mail, 'sentAt'>) => void
  /** Ends the realtime connections of a device session after the commit. */
  endConnections: (sessionId: string) => void
  issueAccessToken: (session: {userId: string; sessionId: string; generation: number}) => string
  runSlowWork: RunSlowWork
  passwords: Passwords
  options: ServiceOptions
}

/** The context without a request, for socket events and background jobs. */
export type ServiceContext = Omit<RequestContext, 'request' | 'params'>

export interface Route {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /**
   * For example "/tasks/:id". Exact parts take precedence over parameters, whatever the order of the routes.
   */
  path: string
  /** Set if the route needs no session. */
  isPublic?: boolean
  /** Set if the route accepts files, which may be very large. */
  takesFile?: boolean
  /**
   * Runs in a transaction, which is rolled back if it throws. Returns the reply's body, or a `ServiceReply`
   * to set the status or headers.
   */
  handle: (context: RequestContext) => unknown
}

/** Handles an event from a client. The result is its acknowledgement. */
type SocketHandler = (
  context: ServiceContext & {connection: Connection},
  payload: unknown,
) => unknown

export interface Connection {
  id: string
  userId: string
  fingerprint: string
  /** Sends an event to this connection only, after the commit. */
  send: (event: string, payload: unknown) => void
}

type Step = (context: ServiceContext) => void

/** A part of the service with its own tables, routes and socket events. */
export interface ServiceModule {
  /** CREATE TABLE IF NOT EXISTS … */
  schema?: string
  /** Migrates a database of an earlier version. Runs at each start. */
  upgrade?: (db: DatabaseSync) => void
  routes: Route[]
  socket?: Record<string, SocketHandler>
  /**
   * Returns the background work that is due. Each step runs in a transaction of its own, so a failing one
   * doesn't stop the others. The context has no user.
   */
  tick?: (context: ServiceContext) => readonly Step[]
}

/** Method, path and headers of a request, which are known before its body is read. */
export type RequestHead = Pick<ServiceRequest, 'method' | 'path' | 'headers'>

export interface BodyLimit {
  /** The signed-in user, or "" without a session. */
  userId: string
  /** Maximum size of a request's body, in bytes. */
  maxBodyBytes: number
  tooLarge: ServiceReply
}

export interface Service {
  /** Throws `ConnectionLost` if the test control drops the reply. */
  handle: (request: ServiceRequest) => ServiceReply
  /** Like `handle`, but slow work doesn't block other requests. */
  handleAsync: (request: ServiceRequest) => Promise<ServiceReply>
  /** Returns the size limit for a request's body, and the reply if it is exceeded. */
  getBodyLimit: (head: RequestHead) => BodyLimit
  /**
   * Opens a realtime connection, or throws. `deliver` is called with each event, `onEnd` when the service
   * ends the connection.
   */
  connect: (
    auth: {accessToken: string; fingerprint: string},
    deliver: (event: string, payload: unknown) => void,
    onEnd?: () => void,
  ) => {
    userId: string
    /** Returns the acknowledgement. Throws `ConnectionLost` if the test control withholds it. */
    emit: (event: string, payload: unknown) => unknown
    disconnect: () => void
  }
  /** Runs due background work. Must be called regularly. */
  tick: () => void
  close: () => void
}
