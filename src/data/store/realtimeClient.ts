export type RealtimeHandler = (...args: unknown[]) => void

/** The part of a Socket.IO client that the store uses, so that tests can pass a fake. */
export interface RealtimeClient {
  readonly connected: boolean
  /** True while the client reconnects by itself. It stops after the service has rejected the connection. */
  readonly active: boolean
  connect: () => void
  disconnect: () => void
  on: (event: string, handler: RealtimeHandler) => void
  off: (event: string, handler?: RealtimeHandler) => void
  removeAllListeners: () => void
  emit: (event: string, ...args: unknown[]) => void
}

export interface RealtimeAuth {
  accessToken: string | null
  fingerprint: string
}

/** Opens a connection. `getAuth` is called before every attempt, so the access token is current. */
export type OpenSocket = (url: string, getAuth: () => Promise<RealtimeAuth>) => RealtimeClient
