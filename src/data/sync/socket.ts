import {dataCopy} from '../copy'
import type {RealtimeAcknowledgement} from '../types'
import type {StoreCore} from '../store/core'

/** What the store needs of a Socket.IO client; a test hands in a small fake. */
export interface RealtimeSocket {
  readonly connected: boolean
  connect: () => void
  disconnect: () => void
  on: (event: string, handler: (...args: unknown[]) => void) => void
  off: (event: string, handler?: (...args: unknown[]) => void) => void
  removeAllListeners: () => void
  emit: (event: string, ...args: unknown[]) => void
}

export interface RealtimeAuth {
  accessToken: string | null
  fingerprint: string
}

/** Opens a connection that asks for its credentials anew on every attempt. */
export type OpenSocket = (url: string, getAuth: () => Promise<RealtimeAuth>) => RealtimeSocket

export interface Realtime {
  subscribeRealtime: (event: string, handler: (...args: unknown[]) => void) => () => void
  joinWorkspace: (workspaceId?: string | null) => void
  emitAiAck: (event: string, payload: object) => Promise<RealtimeAcknowledgement>
}

export function createRealtime(_core: StoreCore): Realtime {
  return {
    subscribeRealtime: () => () => {},
    joinWorkspace: () => {},
    emitAiAck: () => Promise.reject(new Error(dataCopy.socket.noConnection)),
  }
}
