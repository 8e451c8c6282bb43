import {io} from 'socket.io-client'
import type {CollaborationCredentials} from '../kit/collaboration'
import type {CollaborationSocket, CollaborationSocketEvents} from './sharedNote'

const ANSWER_LIMIT_MS = 20_000
const RETRY_MS = 10_000
const CONNECT_TIMEOUT_MS = 4000
const EVENTS = ['note:updated', 'note:awareness-updated', 'note:access-changed'] as const

export function openCollaborationSocket(
  url: string,
  first: CollaborationCredentials,
  events: CollaborationSocketEvents,
): CollaborationSocket {
  let credentials = first
  let retry: ReturnType<typeof setTimeout> | undefined
  /** The session that the connection was opened with has ended. */
  let isSignedOut = false
  const socket = io(url, {
    transports: ['websocket'],
    reconnectionDelay: 1000,
    reconnectionDelayMax: 10_000,
    auth: send => send(credentials),
  })
  socket.on('connect', events.onConnect)
  socket.on('disconnect', events.onDisconnect)
  socket.on('connect_error', () => {
    if (socket.active) return events.onDisconnect()
    // The service refused it, and it doesn't try again by itself.
    events.onRefuse()
    retry = setTimeout(() => socket.connect(), RETRY_MS)
  })
  // Whoever can't write yet learns why, also from a connection that neither comes nor fails.
  const patience = setTimeout(() => {
    if (!socket.connected) events.onDisconnect()
  }, CONNECT_TIMEOUT_MS)
  for (const name of EVENTS) socket.on(name, payload => events.onEvent(name, payload))

  return {
    async request(name, payload) {
      try {
        const answer = await socket.timeout(ANSWER_LIMIT_MS).emitWithAck(name, payload)
        isSignedOut ||= answer?.error === 401
        return answer
      } catch (error) {
        // A connection that brings no answers is none. The next one begins from what the service has.
        if (socket.connected) socket.disconnect().connect()
        throw error
      }
    },
    setCredentials(next) {
      const isOther = next.accessToken !== credentials.accessToken
      credentials = next
      if (isSignedOut && isOther) {
        isSignedOut = false
        socket.disconnect()
      }
      if (!socket.active) socket.connect()
    },
    close() {
      clearTimeout(retry)
      clearTimeout(patience)
      socket.disconnect()
    },
  }
}
