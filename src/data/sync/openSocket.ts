import type {Socket} from 'socket.io-client'
import {systemClock} from '@/platform/clock'
import type {OpenSocket} from '../store/realtimeClient'

const RETRY_MS = 10_000

/**
 * The realtime connection, over websockets only: the service offers no polling. Its client is no part
 * of the first script, so what it is told waits until it is there.
 */
export const openSocket: OpenSocket = (url, getAuth) => {
  let client: Socket | null = null
  let isWanted = true
  let orders: ((client: Socket) => void)[] = []
  const tell = (order: (client: Socket) => void) => {
    if (client) order(client)
    else orders.push(order)
  }

  async function load() {
    const {io} = await import('socket.io-client')
    client = io(url, {
      transports: ['websocket'],
      reconnectionDelay: 1000,
      reconnectionDelayMax: 10_000,
      autoConnect: isWanted,
      auth: send => void getAuth().then(send),
    })
    for (const order of orders) order(client)
    orders = []
  }
  const keepTrying = () =>
    void load().catch(() => void systemClock.setTimeout(keepTrying, RETRY_MS))
  keepTrying()

  return {
    get connected() {
      return client?.connected ?? false
    },
    get active() {
      return client?.active ?? true
    },
    connect() {
      isWanted = true
      client?.connect()
    },
    disconnect() {
      isWanted = false
      client?.disconnect()
    },
    on: (event, handler) => tell(socket => socket.on(event, handler)),
    off: (event, handler) => tell(socket => socket.off(event, handler)),
    emit: (event, ...values) => tell(socket => socket.emit(event, ...values)),
    removeAllListeners: () => tell(socket => socket.removeAllListeners()),
  }
}
