import {io} from 'socket.io-client'
import type {OpenSocket} from './socket'

/** The realtime connection, over websockets only: the service offers no polling. */
export const openSocket: OpenSocket = (url, getAuth) =>
  io(url, {
    transports: ['websocket'],
    reconnectionDelay: 1000,
    reconnectionDelayMax: 10_000,
    auth: send => void getAuth().then(send),
  })
