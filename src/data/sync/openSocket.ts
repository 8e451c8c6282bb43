import type {Socket} from 'socket.io-client'
import {systemClock} from '@/platform/clock'
import type {OpenSocket} from '../store/realtimeClient'

const RETRY_MS = 10_000

/**
 * Opens the realtime connection, over websockets only, since the service has no polling. Socket.IO is loaded
 * lazily, so calls are queued until it has loaded.
 */
export const openSocket: OpenSocket = (url, getAuth) => {
  let client: Socket | null = null
  let shouldConnect = true
  let queuedCalls: ((client: Socket) => void)[] = []
  const callClient = (call: (client: Socket) => void) => {
    if (client) call(client)
    else queuedCalls.push(call)
  }

  async function load() {
    const {io} = await import('socket.io-client')
    client = io(url, {
      transports: ['websocket'],
      reconnectionDelay: 1000,
      reconnectionDelayMax: 10_000,
      autoConnect: shouldConnect,
      auth: send => void getAuth().then(send),
    })
    for (const call of queuedCalls) call(client)
    queuedCalls = []
  }
  const loadWithRetries = () =>
    void load().catch(() => void systemClock.setTimeout(loadWithRetries, RETRY_MS))
  loadWithRetries()

  return {
    get connected() {
      return client?.connected ?? false
    },
    get active() {
      return client?.active ?? true
    },
    connect() {
      shouldConnect = true
      client?.connect()
    },
    disconnect() {
      shouldConnect = false
      client?.disconnect()
    },
    on: (event, handler) => callClient(socket => socket.on(event, handler)),
    off: (event, handler) => callClient(socket => socket.off(event, handler)),
    emit: (event, ...values) => callClient(socket => socket.emit(event, ...values)),
    removeAllListeners: () => callClient(socket => socket.removeAllListeners()),
  }
}
