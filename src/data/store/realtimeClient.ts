export type RealtimeHandler = (...args: unknown[]) => void

/** What the store needs of a Socket.IO client; a test hands in a small fake. */
export interface RealtimeClient {
  readonly connected: boolean
  /** It goes on trying by itself; not so once the service has refused it. */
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

/** Opens a connection that asks for its credentials anew on every attempt. */
export type OpenSocket = (url: string, getAuth: () => Promise<RealtimeAuth>) => RealtimeClient
