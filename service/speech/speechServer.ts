/**
 * The speech service, on a port of its own: the app speaks to it over WebRTC, or over a websocket where
 * it only has a text. It takes nothing but tokens that our service has made out.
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
import {logUnlessCutOff} from '../http'
import {createVoiceActivityDetector} from './voiceActivityDetector'
import {createSpeechModelStub} from './speechModelStub'

const AUDIO_LEVEL = 'urn:ietf:params:rtp-hdrext:ssrc-audio-level'
/** How the app brings its token where it can set no header. */
const TOKEN_PROTOCOL = 'openai-insecure-api-key.'
/** Whoever has sent an offer gets through by then, or not at all. */
const CONNECTING_TIMEOUT_MS = 30_000

interface Socket {
  on(event: 'message', listener: (data: Buffer) => void): void
  on(event: 'close' | 'error', listener: () => void): void
  send(text: string): void
  terminate(): void
}
/** The package's types are of an older version, which has another name for it. */
const {WebSocketServer} = websockets as unknown as {
  WebSocketServer: new (options: {noServer: true; maxPayload: number}) => {
    handleUpgrade(...upgrade: [...unknown[], (socket: Socket) => void]): void
  }
}

/** The longest is the app's description of what the model may do. */
const LARGEST_MESSAGE = 1024 * 1024

const refuse = (status: number, message: string) => Response.json({error: {message}}, {status})

type TakePacket = (packet: Buffer, sender: readonly [address: string, port: number]) => void

/** The package listens on all addresses of this machine, and one odd packet ends a conversation. */
function filterPacketsBySender(
  connection: RTCPeerConnection,
  isAllowedSender: (address: string) => boolean,
) {
  for (const transport of connection.iceTransports) {
    const {protocols} = transport.connection as unknown as {
      protocols: {transport: {onData: TakePacket}}[]
    }
    for (const {transport: socket} of protocols) {
      const take = socket.onData
      socket.onData = (packet, sender) => {
        if (isAllowedSender(sender[0])) take(packet, sender)
      }
    }
  }
}

/** `isHeard` says of an address whether sound may come from there. */
export function createSpeechServer(
  service: LocalService,
  isHeard: (address: string) => boolean = () => true,
) {
  const sessions = new Set<() => void>()

  const redeem = (token: string) =>
    service.handle({
      method: 'POST',
      path: '/audio/realtime-token/redeem',
      query: new URLSearchParams(),
      headers: {},
      body: {token},
    }).status < 300

  /** What one caller sends must not end the service for all. */
  const guarded =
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
      later: (ms, step) => void setTimeout(guarded(step), ms).unref(),
      newId: randomUUID,
      script: service.control?.speechScript(),
    })

  function converse(connection: RTCPeerConnection, channel: RTCDataChannel) {
    const model = startModel(text => {
      if (channel.readyState === 'open') channel.send(text)
    })
    channel.onMessage.subscribe(guarded(data => model.receive(String(data))))
    const hear = createVoiceActivityDetector(guarded(isSpeaking => model.hear(isSpeaking)))
    for (const {receiver} of connection.getTransceivers()) {
      receiver.track.onReceiveRtp.subscribe((_packet, extensions) => {
        const sound = extensions?.[AUDIO_LEVEL]
        if (isObject(sound)) hear(Number(sound.level), Date.now(), model.pauseMs())
      })
    }
  }

  /** Answers an offer; throws when it can't be read. */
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
      converse(connection, channel)
    })
    try {
      await connection.setRemoteDescription({type: 'offer', sdp: offer})
      if (!connection.sctp) throw new Error('The offer has no channel for messages')
      await connection.setLocalDescription(await connection.createAnswer())
      filterPacketsBySender(connection, isHeard)
      return connection.localDescription!.sdp
    } catch (error) {
      end()
      throw error
    }
  }

  const app = new Hono()
  app.use(cors())
  app.use(
    bodyLimit({maxSize: LARGEST_MESSAGE, onError: () => refuse(413, 'The offer is too large')}),
  )
  app.post('/v1/realtime/calls', async context => {
    const {req} = context
    if (!redeem(req.header('authorization')?.replace(/^Bearer /, '') ?? '')) {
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
    logUnlessCutOff(error)
    return refuse(500, 'The speech service failed')
  })
  app.notFound(() => refuse(404, 'There is nothing at this address'))

  return {
    fetch: app.fetch,
    /** Adds the websocket, which only a whole server can have. */
    attach(server: Server) {
      const sockets = new WebSocketServer({noServer: true, maxPayload: LARGEST_MESSAGE})
      server.on('upgrade', (request, stream, head) => {
        // Node leaves the stream to us from here on, and one that is cut off would end the process.
        stream.on('error', () => stream.destroy())
        const protocols = request.headers['sec-websocket-protocol']?.split(/, */) ?? []
        const token = protocols.find(name => name.startsWith(TOKEN_PROTOCOL)) ?? ''
        const isOurs = request.url?.startsWith('/v1/realtime?')
        if (!isOurs || !redeem(token.slice(TOKEN_PROTOCOL.length))) {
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
            guarded(data => model.receive(data.toString())),
          )
          socket.on('close', end)
          socket.on('error', end)
        })
      })
    },
    /** Cuts every conversation off. */
    endSessions: () => sessions.forEach(end => end()),
  }
}
