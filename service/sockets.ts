/** The service's realtime side: Socket.IO in the namespace "/ws". */
import type {Server as HttpServer} from 'node:http'
import {Server, type Socket} from 'socket.io'
import {ConnectionLost} from './failure'
import type {Service} from './types'
import {textOf} from './wire'

export function attachSockets(service: Service, server: HttpServer) {
  const io = new Server(server, {transports: ['websocket'], serveClient: false})
  const sessions = new WeakMap<Socket, ReturnType<Service['connect']>>()

  io.of('/ws').use((socket, next) => {
    const {accessToken, fingerprint} = socket.handshake.auth as Record<string, unknown>
    try {
      sessions.set(
        socket,
        service.connect(
          {accessToken: textOf(accessToken), fingerprint: textOf(fingerprint)},
          (event, payload) => void socket.emit(event, payload),
          () => socket.conn.close(),
        ),
      )
      next()
    } catch (error) {
      next(error instanceof Error ? error : new Error('The handshake was refused'))
    }
  })

  io.of('/ws').on('connection', socket => {
    const session = sessions.get(socket)
    socket.on('disconnect', () => session?.disconnect())
    socket.onAny((event: string, ...args: unknown[]) => {
      const acknowledge = args.at(-1)
      const payload = typeof args[0] === 'function' ? undefined : args[0]
      try {
        const result = session?.emit(event, payload)
        if (typeof acknowledge === 'function') acknowledge(result)
      } catch (error) {
        // A withheld acknowledgement: the client is left waiting.
        if (!(error instanceof ConnectionLost)) throw error
      }
    })
  })
  return io
}
