import {io} from 'socket.io-client'
import type {CollaborationCredentials} from '../kit/collaboration'
import type {CollaborationSocket, CollaborationSocketEvents} from './sharedNote'

const ANSWER_LIMIT_MS = 20_000
const EVENTS = ['note:updated', 'note:awareness-updated', 'note:access-changed'] as const

export function openCollaborationSocket(
  url: string,
  first: CollaborationCredentials,
  events: CollaborationSocketEvents,
): CollaborationSocket {
  let credentials = first
  const socket = io(url, {
    transports: ['websocket'],
    reconnectionDelay: 1000,
    reconnectionDelayMax: 10_000,
    auth: send => send(credentials),
  })
  socket.on('connect', events.onConnect)
  socket.on('disconnect', events.onDisconnect)
  socket.on('connect_error', () => {
    // An inactive socket was refused by the service and doesn't try again by itself.
    if (socket.active) events.onDisconnect()
    else events.onRefuse()
  })
  for (const name of EVENTS) socket.on(name, payload => events.onEvent(name, payload))

  return {
    request: (name, payload) => socket.timeout(ANSWER_LIMIT_MS).emitWithAck(name, payload),
    setCredentials(next) {
      credentials = next
      if (!socket.active) socket.connect()
    },
    close: () => void socket.disconnect(),
  }
}
