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
  /** From 0 up to 1; ids, salts and tokens come from `randomBytes`. */
  randomBytes: (count: number) => Uint8Array
  /** The address under which the service is reached, for the links that it sends. */
  origin: string
  accessTokenLifetimeMs?: number
  /** Called with every mail, beside keeping it for the control path. */
  onMail?: (mail: Mail) => void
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
  body?: unknown
  headers?: Record<string, string>
}

/** What a route's handler works with. Throw `failure(status, message, code?)` to refuse. */
export interface Context {
  db: DatabaseSync
  now: () => number
  newId: () => string
  request: ServiceRequest
  /** The path's named parts, decoded. */
  params: Record<string, string>
  /** The signed-in account; "" on a public route. */
  userId: string
  /** The caller's time zone from X-Timezone, else "UTC". */
  timeZone: string
  /** Sends a realtime event to every connection of these accounts, after the write has been kept. */
  push: (userIds: readonly string[], event: string, payload: unknown) => void
}

export interface Route {
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'
  /** "/tasks/:id" */
  path: string
  /** Reached without signing in. */
  isPublic?: boolean
  handle: (context: Context) => ServiceReply | unknown
}

/** What a client sends over the socket, by event name; the result is its acknowledgement. */
export type SocketHandler = (
  context: Omit<Context, 'request' | 'params'> & {
    connection: Connection
  },
  payload: unknown,
) => unknown

export interface Connection {
  id: string
  userId: string
  fingerprint: string
  send: (event: string, payload: unknown) => void
}

/** One family of paths: its tables, its routes, its socket events. */
export interface Family {
  /** CREATE TABLE IF NOT EXISTS … */
  schema?: string
  routes: Route[]
  socket?: Record<string, SocketHandler>
}

export interface Service {
  handle: (request: ServiceRequest) => ServiceReply
  /** Signs a realtime client in, or throws. `deliver` gets every event meant for it. */
  connect: (
    auth: {accessToken: string; fingerprint: string},
    deliver: (event: string, payload: unknown) => void,
  ) => {
    emit: (event: string, payload: unknown) => unknown
    disconnect: () => void
  }
  close: () => void
}
