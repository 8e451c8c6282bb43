/**
 * The speech service, on a port of its own. The app connects over WebRTC, or over a WebSocket if it only
 * sends text. Sessions need a token issued by the service.
 */
import {randomUUID} from 'node:crypto'
import type {Server} from 'node:http'
import {Hono} from 'hono'
import {bodyLimit} from 'hono/body-limit'
import {cors} from 'hono/cors'
import {
  type RTCDataChannel,
  RTCPeerConnection,
  useAudioLevelIndication as audioLevel,
  useOPUS as opus,
  useSdesMid as mediaId,
} from 'werift'
import * as websockets from 'ws'
import type {LocalService} from '../createService'
import {isObject} from '../payload'
import {logUnlessConnectionReset} from '../http'
import {createVoiceActivityDetector} from './voiceActivityDetector'
import {createSpeechModelStub} from './speechModelStub'

const AUDIO_LEVEL = 'urn:ietf:params:rtp-hdrext:ssrc-audio-level'
/**
 * WebSockets in a browser can't set headers, so the app sends its token as a subprotocol with this prefix.
 */
const TOKEN_PROTOCOL = 'openai-insecure-api-key.'
/** Sessions that haven't connected within this time are closed. */
const CONNECTING_TIMEOUT_MS = 30_000

interface Socket {
  on(event: 'message', listener: (data: Buffer) => void): void
  on(event: 'close' | 'error', listener: () => void): void
  send(text: string): void
  terminate(): void
}
/** The types are of an older version of `ws`, which exports the class under another name. */
const {WebSocketServer} = websockets as unknown as {
  WebSocketServer: new (options: {noServer: true; maxPayload: number}) => {
    handleUpgrade(...upgrade: [...unknown[], (socket: Socket) => void]): void
  }
}

/** The longest messages are the app's instructions and tool definitions. */
const MAX_MESSAGE_BYTES = 1024 * 1024

const refuse = (status: number, message: string) => Response.json({error: {message}}, {status})

type PacketHandler = (packet: Buffer, sender: readonly [address: string, port: number]) => void

/** The WebRTC package listens on all network interfaces, and a single malformed packet ends a session. */
function filterPacketsBySender(
  connection: RTCPeerConnection,
  isAllowedSender: (address: string) => boolean,
) {
  for (const transport of connection.iceTransports) {
    const {protocols} = transport.connection as unknown as {
      protocols: {transport: {onData: PacketHandler}}[]
    }
    for (const {transport: socket} of protocols) {
      const handlePacket = socket.onData
      socket.onData = (packet, sender) => {
        if (isAllowedSender(sender[0])) handlePacket(packet, sender)
      }
    }
  }
}

/** `isAllowedSender` returns whether audio from an address is accepted. */
export function createSpeechServer(
  service: LocalService,
  isAllowedSender: (address: string) => boolean = () => true,
) {
  const sessions = new Set<() => void>()

  const redeemToken = (token: string) =>
    service.handle({
      method: 'POST',
      path: '/audio/realtime-token/redeem',
      query: new URLSearchParams(),
      headers: {},
      body: {token},
    }).status < 300

  /** Catches errors, so that one client's messages can't end the process. */
  const catchErrors =
    <Input extends unknown[]>(work: (...input: Input) => void) =>
    (...input: Input) => {
      try {
        work(...input)
      } catch (error) {
        console.error('A conversation broke:', error)
      }
    }

  const startModel = (send: (text: string) => void) =>
    createSpeechModelStub({
      send: event => send(JSON.stringify(event)),
      schedule: (ms, step) => void setTimeout(catchErrors(step), ms).unref(),
      newId: randomUUID,
      script: service.control?.speechScript(),
    })

  function attachModel(connection: RTCPeerConnection, channel: RTCDataChannel) {
    const model = startModel(text => {
      if (channel.readyState === 'open') channel.send(text)
    })
    channel.onMessage.subscribe(catchErrors(data => model.receive(String(data))))
    const hear = createVoiceActivityDetector(catchErrors(isSpeaking => model.hear(isSpeaking)))
    for (const {receiver} of connection.getTransceivers()) {
      receiver.track.onReceiveRtp.subscribe((_packet, extensions) => {
        const sound = extensions?.[AUDIO_LEVEL]
        if (isObject(sound)) hear(Number(sound.level), Date.now(), model.pauseMs())
      })
    }
  }

  /** Answers a WebRTC offer. Throws if it is invalid. */
  async function connect(offer: string) {
    const connection = new RTCPeerConnection({
      codecs: {audio: [opus()]},
      headerExtensions: {audio: [mediaId(), audioLevel()]},
      iceServers: [],
      iceAdditionalHostAddresses: ['127.0.0.1'],
    })
    const end = () => {
      clearTimeout(timer)
      if (sessions.delete(end)) void connection.close()
    }
    const timer = setTimeout(end, CONNECTING_TIMEOUT_MS)
    sessions.add(end)
    connection.connectionStateChange.subscribe(state => {
      if (state === 'connected') clearTimeout(timer)
      if (state === 'failed' || state === 'disconnected' || state === 'closed') end()
    })
    connection.onDataChannel.subscribe(channel => {
      channel.stateChange.subscribe(state => {
        if (state === 'closed') end()
      })
      attachModel(connection, channel)
    })
    try {
      await connection.setRemoteDescription({type: 'offer', sdp: offer})
      if (!connection.sctp) throw new Error('The offer has no channel for messages')
      await connection.setLocalDescription(await connection.createAnswer())
      filterPacketsBySender(connection, isAllowedSender)
      return connection.localDescription!.sdp
    } catch (error) {
      end()
      throw error
    }
  }

  const app = new Hono()
  app.use(cors())
  app.use(
    bodyLimit({maxSize: MAX_MESSAGE_BYTES, onError: () => refuse(413, 'The offer is too large')}),
  )
  app.post('/v1/realtime/calls', async context => {
    const {req} = context
    if (!redeemToken(req.header('authorization')?.replace(/^Bearer /, '') ?? '')) {
      return refuse(401, 'The token is not valid')
    }
    if (req.header('content-type') !== 'application/sdp') {
      return refuse(400, 'The offer has to be of the type application/sdp')
    }
    try {
      const answer = await connect(await req.text())
      return context.body(answer, 201, {'content-type': 'application/sdp'})
    } catch {
      return refuse(400, 'The offer can’t be read')
    }
  })
  app.onError(error => {
    logUnlessConnectionReset(error)
    return refuse(500, 'The speech service failed')
  })
  app.notFound(() => refuse(404, 'There is nothing at this address'))

  return {
    fetch: app.fetch,
    /** Adds the WebSocket, which needs the HTTP server itself. */
    attach(server: Server) {
      const sockets = new WebSocketServer({noServer: true, maxPayload: MAX_MESSAGE_BYTES})
      server.on('upgrade', (request, stream, head) => {
        // Node removes its error listener on an upgrade. Without this one, a connection reset would end the
        // process.
        stream.on('error', () => stream.destroy())
        const protocols = request.headers['sec-websocket-protocol']?.split(/, */) ?? []
        const token = protocols.find(name => name.startsWith(TOKEN_PROTOCOL)) ?? ''
        const isSpeechPath = request.url?.startsWith('/v1/realtime?')
        if (!isSpeechPath || !redeemToken(token.slice(TOKEN_PROTOCOL.length))) {
          stream.end('HTTP/1.1 401 Unauthorized\r\n\r\n')
          return
        }
        sockets.handleUpgrade(request, stream, head, socket => {
          const end = () => {
            sessions.delete(end)
            socket.terminate()
          }
          sessions.add(end)
          const model = startModel(text => socket.send(text))
          socket.on(
            'message',
            catchErrors(data => model.receive(data.toString())),
          )
          socket.on('close', end)
          socket.on('error', end)
        })
      })
    },
    /** Closes all sessions. */
    endSessions: () => sessions.forEach(end => end()),
  }
}
