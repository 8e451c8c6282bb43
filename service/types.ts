/**
 * The local service's seams. `createService` (core.ts) takes plain requests and hands out events;
 * HTTP and Socket.IO are thin layers over it, and a test calls it directly on a clock of its own.
 */
import type {DatabaseSync} from 'node:sqlite'

export interface ServiceOptions {
  /** A file, or ":memory:". */
  databasePath: string
  /** Milliseconds since the epoch. */
  now: () => number
  /** Ids, salts and tokens come from here. */
  randomBytes: (count: number) => Uint8Array
  /** The address under which the service is reached, for what it asks providers to return to. */
  origin: string
  /** The address of the app's pages, for the links in mails; the service's own when left out. */
  webOrigin?: string
  accessTokenLifetimeMs?: number
  /** Makes hashing passwords cheap; only for tests. */
  hasCheapPasswordHashes?: boolean
  /** Called with every mail. They hold links that sign in, so the database keeps none. */
  onMail?: (mail: Mail) => void
  /** Called when a handler broke; the client gets a 500. Prints to the console when left out. */
  onError?: (error: unknown, request: Pick<ServiceRequest, 'method' | 'path'>) => void
  /** Switches the control path on. */
  control?: boolean
}

export interface Mail {
  to: string
  subject: string
  text: string
  link?: string
  sentAt: string
}

/** What a form's file field holds in `ServiceRequest.body`. */
export interface UploadedFile {
  name: string
  type: string
  bytes: Uint8Array
}

export interface ServiceRequest {
  method: string
  /** Decoded neither in part nor in whole: "/tasks/series/x/occurrences/2024-05-01T07%3A00%3A00.000Z". */
  path: string
  query: URLSearchParams
  /** Names in lower case. */
  headers: Record<string, string | undefined>
  body: unknown
}

export interface ServiceReply {
  status: number
  /** A large one comes in pieces, read as they are sent. */
  body?: unknown
  headers?: Record<string, string>
  /** Set through the control path: how long the reply is held back. */
  delayMs?: number
}

export type ServiceLocale = 'ru' | 'en' | 'es'

/**
 * Slow work within a transaction. Where the caller can wait, others go on meanwhile: the transaction is
 * given up, and the handler runs anew once the work is done. `name` tells it from other work of the request.
 */
export type RunSlowWork = <Result>(
  name: string,
  work: {runSync: () => Result; runAsync: () => Promise<Result>},
) => Result

export interface Passwords {
  hash: (password: string) => string
  /** Without a hash it takes as long, so that the time of a refusal doesn't tell who has an account. */
  verify: (password: string, hash: string | null, options?: {hasPriority: boolean}) => boolean
}

/** What a route's handler works with. Throw `failure(status, message, code?)` to refuse. */
export interface RequestContext {
  db: DatabaseSync
  now: () => number
  newId: () => string
  randomBytes: (count: number) => Uint8Array
  request: ServiceRequest
  /** The path's named parts, decoded. */
  params: Record<string, string>
  /** The signed-in account; "" on a public route. */
  userId: string
  /** The device session that the call came with; "" when there is none. */
  sessionId: string
  /** The caller's time zone from X-Timezone (over the socket: from the account's settings), else "UTC". */
  timeZone: string
  /** The caller's language from X-Locale, else "ru". */
  locale: ServiceLocale
  /**
   * Sends a realtime event to every connection of these accounts, after the write has been kept;
   * `except` has said it and needn't hear it.
   */
  push: (
    userIds: readonly string[],
    event: string,
    payload: unknown,
    except?: Pick<Connection, 'id'>,
  ) => void
  /** Sends a mail after the write has been kept. */
  mail: (mail: Omit<Mail, 'sentAt'>) => void
  /** Ends the realtime connections of a device session, after the write has been kept. */
  endConnections: (sessionId: string) => void
  issueAccessToken: (session: {userId: string; sessionId: string; generation: number}) => string
  runSlowWork: RunSlowWork
  passwords: Passwords
  options: ServiceOptions
}

/** What a handler has to work with even where no request came: a socket's event, or passing time. */
export type ServiceContext = Omit<RequestContext, 'request' | 'params'>

export interface Route {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** "/tasks/:id"; a part written out goes before a named one, in whatever order they are listed. */
  path: string
  /** Reached without signing in. */
  isPublic?: boolean
  /** A form with a sound or a film, which may be very large. */
  takesFile?: boolean
  /**
   * Runs in one transaction: what it throws undoes its writes. Returns the reply's body (nothing
   * gives an empty reply), or a `ServiceReply` for another status than 200 or own headers.
   */
  handle: (context: RequestContext) => unknown
}

/** What a client sends over the socket, by event name; the result is its acknowledgement. */
type SocketHandler = (
  context: ServiceContext & {connection: Connection},
  payload: unknown,
) => unknown

export interface Connection {
  id: string
  userId: string
  fingerprint: string
  /** To this connection alone, after the write has been kept. */
  send: (event: string, payload: unknown) => void
}

type Step = (context: ServiceContext) => void

/** One family of paths: its tables, its routes, its socket events. */
export interface ServiceModule {
  /** CREATE TABLE IF NOT EXISTS … */
  schema?: string
  /** Brings a database of an earlier version up to the schema; runs at each start. */
  upgrade?: (db: DatabaseSync) => void
  routes: Route[]
  socket?: Record<string, SocketHandler>
  /**
   * What goes on without anybody asking, up to the present moment, piece by piece: one that breaks holds
   * up no other. Nobody is signed in here.
   */
  tick?: (context: ServiceContext) => readonly Step[]
}

/** What is known of a request before its body has been read. */
export type RequestHead = Pick<ServiceRequest, 'method' | 'path' | 'headers'>

export interface BodyLimit {
  /** The signed-in account; "" for strangers. */
  userId: string
  /** In bytes. */
  maxBodyBytes: number
  tooLarge: ServiceReply
}

export interface Service {
  /** Throws `ConnectionLost` when the control path has cut the reply off. */
  handle: (request: ServiceRequest) => ServiceReply
  /** The same, without holding up others by what is slow in it. */
  handleAsync: (request: ServiceRequest) => Promise<ServiceReply>
  /** How much of a request is worth reading, by its head alone, and what to answer when it is larger. */
  getBodyLimit: (head: RequestHead) => BodyLimit
  /**
   * Signs a realtime client in, or throws. `deliver` gets every event meant for it; `onEnd` is called
   * when the service ends the connection.
   */
  connect: (
    auth: {accessToken: string; fingerprint: string},
    deliver: (event: string, payload: unknown) => void,
    onEnd?: () => void,
  ) => {
    userId: string
    /** Returns the acknowledgement; throws `ConnectionLost` when it was withheld. */
    emit: (event: string, payload: unknown) => unknown
    disconnect: () => void
  }
  /** Lets time pass in what goes on by itself. Whoever runs the service calls it now and then. */
  tick: () => void
  close: () => void
}
