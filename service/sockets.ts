/** The realtime connections, with Socket.IO: one namespace for accounts and one for collaborative notes. */
import type {Server as HttpServer} from 'node:http'
import {Server, type Socket} from 'socket.io'
import {NOTE_COLLABORATION_NAMESPACE} from '../src/note-editor/kit/collaboration'
import {ConnectionLost} from './serviceError'
import {createAccountThrottle, type AccountThrottle} from './accountThrottle'
import type {Service} from './types'
import {objectOrEmpty, stringOrEmpty} from './payload'

const isNoteEvent = (event: string) => event.startsWith('note:')

/** For each Socket.IO namespace, a function that returns whether an event belongs to it. */
const namespaces = {
  '/ws': (event: string) => !isNoteEvent(event),
  [NOTE_COLLABORATION_NAMESPACE]: isNoteEvent,
}

/** Sharing a long note sends it as a whole. A larger message would end the connection. */
const MAX_MESSAGE_BYTES = 32 * 1024 * 1024
/** In bytes, for everything that a client sends before it is signed in. */
const MAX_HANDSHAKE_BYTES = 64 * 1024

export function attachSockets(
  service: Service,
  server: HttpServer,
  throttle = createAccountThrottle(),
) {
  const io = new Server(server, {
    transports: ['websocket'],
    serveClient: false,
    maxHttpBufferSize: MAX_MESSAGE_BYTES,
  })
  // Socket.IO adds its own error listener only after the upgrade. Without this one, a connection reset before
  // that would end the process.
  server.on('upgrade', (_request, stream) => stream.on('error', () => stream.destroy()))
  const signedIn = new WeakSet<object>()
  io.engine.on('connection', (connection: Socket['conn']) => {
    const stream = connection.request.socket
    let received = 0
    stream.on('data', ({length}: Buffer) => {
      if (signedIn.has(connection)) return
      received += length
      if (received > MAX_HANDSHAKE_BYTES) stream.destroy()
    })
  })
  for (const [name, hasEvent] of Object.entries(namespaces))
    attach(io, name, hasEvent, service, throttle, signedIn)
  return io
}

function attach(
  io: Server,
  namespace: string,
  hasEvent: (event: string) => boolean,
  service: Service,
  throttle: AccountThrottle,
  signedIn: WeakSet<object>,
) {
  const sessions = new WeakMap<Socket, ReturnType<Service['connect']>>()

  io.of(namespace).use((socket, next) => {
    const {accessToken, fingerprint} = objectOrEmpty(socket.handshake.auth)
    try {
      const session = service.connect(
        {accessToken: stringOrEmpty(accessToken), fingerprint: stringOrEmpty(fingerprint)},
        (event, payload) => {
          if (hasEvent(event)) socket.emit(event, payload)
        },
        () => socket.conn.close(),
      )
      // The connection may close before the socket exists and can emit "disconnect".
      socket.conn.once('close', () => session.disconnect())
      sessions.set(socket, session)
      signedIn.add(socket.conn)
      next()
    } catch (error) {
      next(error instanceof Error ? error : new Error('The handshake was refused'))
    }
  })

  io.of(namespace).on('connection', socket => {
    const session = sessions.get(socket)
    if (!session) return
    const {userId} = session
    /** Set while events are queued because of the account's throttle, so that their order is kept. */
    let waiting: Promise<void> | undefined
    socket.on('disconnect', () => session.disconnect())
    const handleEvent = (event: string, args: unknown[]) => {
      const acknowledge = args.at(-1)
      const payload = typeof args[0] === 'function' ? undefined : args[0]
      try {
        const result = throttle.runMetered(userId, () => session.emit(event, payload))
        if (typeof acknowledge === 'function') acknowledge(result)
      } catch (error) {
        // A test withholds the acknowledgement.
        if (!(error instanceof ConnectionLost)) throw error
      }
    }
    socket.onAny((event: string, ...args: unknown[]) => {
      if (!waiting && throttle.canRunNow(userId)) return handleEvent(event, args)
      const current = (waiting ?? Promise.resolve()).then(async () => {
        await throttle.waitUntilAllowed(userId)
        // Also runs if the client has disconnected, since these may be its last edits.
        handleEvent(event, args)
        if (waiting === current) waiting = undefined
      })
      waiting = current
    })
  })
}
