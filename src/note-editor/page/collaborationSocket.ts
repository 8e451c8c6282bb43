import {io} from 'socket.io-client'
import type {CollaborationCredentials} from '../kit/collaboration'
import type {CollaborationSocket, CollaborationSocketEvents} from './sharedNote'

const ANSWER_TIMEOUT_MS = 20_000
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
  /** The service answered 401: the session of this connection has ended. */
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
    // Socket.IO doesn't reconnect by itself after the service has refused the connection.
    events.onRefuse()
    retry = setTimeout(() => socket.connect(), RETRY_MS)
  })
  // A connection that neither succeeds nor fails is reported as disconnected, so that the user sees why the note isn't
  // editable yet.
  const connectTimer = setTimeout(() => {
    if (!socket.connected) events.onDisconnect()
  }, CONNECT_TIMEOUT_MS)
  for (const name of EVENTS) socket.on(name, payload => events.onEvent(name, payload))

  return {
    async request(name, payload) {
      try {
        const answer = await socket.timeout(ANSWER_TIMEOUT_MS).emitWithAck(name, payload)
        isSignedOut ||= answer?.error === 401
        return answer
      } catch (error) {
        // A connection without answers is broken, so reconnect. The editor page then joins the note again.
        if (socket.connected) socket.disconnect().connect()
        throw error
      }
    },
    setCredentials(next) {
      const isNewToken = next.accessToken !== credentials.accessToken
      credentials = next
      if (isSignedOut && isNewToken) {
        isSignedOut = false
        socket.disconnect()
      }
      if (!socket.active) socket.connect()
    },
    close() {
      clearTimeout(retry)
      clearTimeout(connectTimer)
      socket.disconnect()
    },
  }
}
