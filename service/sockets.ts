/** The service's realtime side: Socket.IO, for accounts in one namespace and for notes that are written together in another. */
import type {Server as HttpServer} from 'node:http'
import {Server, type Socket} from 'socket.io'
import {NOTE_COLLABORATION_NAMESPACE} from '../src/note-editor/kit/collaboration'
import {ConnectionLost} from './serviceError'
import {createAccountThrottle, type AccountThrottle} from './accountThrottle'
import type {Service} from './types'
import {objectOrEmpty, stringOrEmpty} from './payload'

const isAboutWriting = (event: string) => event.startsWith('note:')

/** Which events each namespace carries. */
const namespaces = {
  '/ws': (event: string) => !isAboutWriting(event),
  [NOTE_COLLABORATION_NAMESPACE]: isAboutWriting,
}

/** A long note comes whole when it is shared, and a larger message would end the connection. */
const LARGEST_MESSAGE = 32 * 1024 * 1024
/** In bytes, for everything that a client sends before it is signed in. */
const LARGEST_HANDSHAKE = 64 * 1024

export function attachSockets(
  service: Service,
  server: HttpServer,
  shares = createAccountThrottle(),
) {
  const io = new Server(server, {
    transports: ['websocket'],
    serveClient: false,
    maxHttpBufferSize: LARGEST_MESSAGE,
  })
  // Socket.IO listens to a stream only once it has taken it; one cut off before would end the process.
  server.on('upgrade', (_request, stream) => stream.on('error', () => stream.destroy()))
  const signedIn = new WeakSet<object>()
  io.engine.on('connection', (connection: Socket['conn']) => {
    const stream = connection.request.socket
    let received = 0
    stream.on('data', ({length}: Buffer) => {
      if (signedIn.has(connection)) return
      received += length
      if (received > LARGEST_HANDSHAKE) stream.destroy()
    })
  })
  for (const [name, carries] of Object.entries(namespaces))
    attach(io, name, carries, service, shares, signedIn)
  return io
}

function attach(
  io: Server,
  namespace: string,
  carries: (event: string) => boolean,
  service: Service,
  shares: AccountThrottle,
  signedIn: WeakSet<object>,
) {
  const sessions = new WeakMap<Socket, ReturnType<Service['connect']>>()

  io.of(namespace).use((socket, next) => {
    const {accessToken, fingerprint} = objectOrEmpty(socket.handshake.auth)
    try {
      const session = service.connect(
        {accessToken: stringOrEmpty(accessToken), fingerprint: stringOrEmpty(fingerprint)},
        (event, payload) => {
          if (carries(event)) socket.emit(event, payload)
        },
        () => socket.conn.close(),
      )
      // It may break off before there is a socket that could tell.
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
    /** What came while the account had to wait; the order stays. */
    let waiting: Promise<void> | undefined
    socket.on('disconnect', () => session.disconnect())
    const take = (event: string, args: unknown[]) => {
      const acknowledge = args.at(-1)
      const payload = typeof args[0] === 'function' ? undefined : args[0]
      try {
        const result = shares.runMetered(userId, () => session.emit(event, payload))
        if (typeof acknowledge === 'function') acknowledge(result)
      } catch (error) {
        // A withheld acknowledgement: the client is left waiting.
        if (!(error instanceof ConnectionLost)) throw error
      }
    }
    socket.onAny((event: string, ...args: unknown[]) => {
      if (!waiting && shares.canRunNow(userId)) return take(event, args)
      const mine = (waiting ?? Promise.resolve()).then(async () => {
        await shares.waitUntilAllowed(userId)
        // Also when it has left meanwhile: these may be its last words.
        take(event, args)
        if (waiting === mine) waiting = undefined
      })
      waiting = mine
    })
  })
}
