import {getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import {withTimeout} from '@/auth/api/timeout'
import type {RequestFunction} from '@/auth/api/request'
import type {ApiFetch} from '@/auth/types'
import {type AppLocale, getAppLocale} from '@/i18n/locale'
import {systemCopy} from '@/i18n/systemCopy'
import type {
  Clock,
  DataChannel,
  Files,
  GetWebRtcModule,
  Microphone,
  PeerConnection,
  SoundBuffer,
  SoundStream,
  SoundTrack,
  WebRtc,
} from '@/platform/types'
import type {ToolCallHandler} from '../capture/types'
import {closeStream, createOffer, sendOffer} from './connection'
import {createResourceScope} from './resourceScope'
import {createInitialTandeoWaveformBars, getNextTandeoWaveformBars, sampleLevels} from './levels'
import {buildRealtimeImageResponseEvents, type RealtimeSessionUpdate} from './messages'
import {
  type RealtimeDialogue,
  type DialogueOptions,
  createRealtimeDialogue,
} from './realtimeDialogue'
import {buildSmartCaptureSessionUpdate} from './sessionUpdates'
import {runRealtimeTextCapture, type TextCaptureDevice} from './textCapture'
import {createRealtimeSessionClock, fetchRealtimeToken, type RealtimeToken} from './token'
import type {AiUsageReporter} from './aiUsageReporter'
import {createWavRecording, type WavRecording, type VoiceRecordingResult} from './wav'

/** The first four hold from the start of a recording to its end, the others may change meanwhile. */
export interface VoiceSessionOptions extends DialogueOptions {
  apiFetch: ApiFetch
  /** Tells the model its task and its tools; without it, it looks for tasks, events and notes. */
  buildSessionUpdate?: (language: AppLocale) => RealtimeSessionUpdate
  /** The owner decides when the model answers. */
  manualResponseOnVad?: boolean
  /** Also keeps the sound, which `stopRecording` then gives. */
  captureAudio?: boolean
  /** Whose sound it is: with it, the sound outlasts the app, and `recoverSound` gives it. */
  audioOwner?: string
  /** From 1 to 3. */
  captureAudioGain?: number
  /** What was said is of use as it is, so the end of a recording doesn't fail without an answer. */
  isTranscriptEnough?: boolean
  /** Said when it fails for a reason that has no words for the user. */
  failedText?: string
}

/** All that a session needs of the device and the services. */
export interface VoiceDevice {
  clock: Clock
  files: Pick<Files, 'create'>
  microphone: Microphone
  getWebRtcModule: GetWebRtcModule
  /** Where the speech service is; it knows nothing of the app's own session. */
  speechUrl: string
  request: RequestFunction
  usage: AiUsageReporter
}

export type SmartCaptureVoiceState = 'idle' | 'connecting' | 'recording' | 'parsing' | 'error'

/** What the owner of a session sees of it. */
export interface VoiceSessionView {
  state: SmartCaptureVoiceState
  /** What went wrong last, in words for the user. */
  error: string | null
  recordingSeconds: number
  /** The latest 16 levels, from 0 to 1, the newest last. */
  bars: readonly number[]
  /** All that was said, a line for each piece. */
  lastTranscript: string
}

/** From the moment in which the channel is made. */
const CONNECTING_TIMEOUT_MS = 15_000

const noAccess = () => new UserFacingError(systemCopy.voice.noMicAccess)

async function openMicrophone(webRtc: WebRtc): Promise<SoundStream> {
  try {
    return await webRtc.openMicrophone()
  } catch (error) {
    console.warn('[Voice] The microphone could not be opened', error)
    throw noAccess()
  }
}

/** Returns how to stop. */
function countSeconds(clock: Clock, onSecond: (seconds: number) => void) {
  const startedAt = clock.now()
  let timer: unknown
  const wait = () => {
    timer = clock.setTimeout(() => {
      onSecond(Math.round((clock.now() - startedAt) / 1000))
      wait()
    }, 1000)
  }
  wait()
  return () => clock.clearTimeout(timer)
}

const MOST_FRAMES = 3
const LONGEST_FRAME = 60_000

function checkFrames(frames: readonly string[]) {
  const areImages = frames.every(frame => frame.startsWith('data:image/jpeg;base64,'))
  if (frames.length < 2 || frames.length > MOST_FRAMES || !areImages) {
    throw new Error('Screen Assistant accepts JPEG frames only.')
  }
  if (frames.some(frame => frame.length > LONGEST_FRAME)) {
    throw new Error('Screen Assistant frame is too large.')
  }
}

/**
 * One recording from its start to its end, with a connection, a microphone and a file of its own. What
 * it shows after its end concerns nobody any more, so `show` may drop it.
 */
export function createVoiceSession(
  device: VoiceDevice & TextCaptureDevice,
  getOptions: () => VoiceSessionOptions,
  show: (changes: Partial<VoiceSessionView>) => void,
  /** Nothing more can be heard, but what was said can still be understood: `finish` is to follow. */
  onAudioLost: (reason: unknown) => void,
) {
  const {clock, files, microphone, usage} = device
  const {
    buildSessionUpdate = buildSmartCaptureSessionUpdate,
    manualResponseOnVad = false,
    captureAudio = false,
    audioOwner,
  } = getOptions()
  const {signal, addCleanup, untilDisposed, acquire, dispose} = createResourceScope()
  /** What goes on only while the user is heard. */
  const microphoneScope = createResourceScope()
  addCleanup(() => microphoneScope.dispose())
  const seconds = createRealtimeSessionClock(clock)
  const framesShown = new Set<string>()

  let phase: 'connecting' | 'recording' | 'finishing' = 'connecting'
  let isConnected = false
  let requestId: string | null = null
  let track: SoundTrack | undefined
  let channel: DataChannel | undefined
  let dialogue: RealtimeDialogue | undefined
  let recording: WavRecording | undefined
  let transcript = ''
  let isParsedAsText = false
  let isMicrophoneGone = false
  let closeMicrophone = () => {}

  /** Tells the service what no response has accounted for. Nothing is used from here on. */
  function reportEnd(reason: 'canceled' | 'unpriced') {
    const {apiFetch} = getOptions()
    void usage.reportRealtimeSessionEnd(apiFetch, requestId, seconds.take(), reason)
    seconds.stop()
  }

  /** What was heard but not understood. A text that is written down as it is said is there already. */
  function getUnparsedTranscript(): string {
    const {onTranscript, parseTranscript = true} = getOptions()
    const isForModel = parseTranscript && !onTranscript && !recording && !manualResponseOnVad
    return isForModel && dialogue ? dialogue.getUnanswered() : ''
  }

  /** Has the model read what was said, when it could not be told over this connection. */
  async function parseTranscriptAsText(): Promise<boolean> {
    const text = getUnparsedTranscript()
    if (text === '') return false
    // An answer that still came over this connection would be a second one.
    isParsedAsText = true
    // The line may be dead, and then no request ever ends.
    const apiFetch = withTimeout(getOptions().apiFetch, 10_000)
    const onToolCall: ToolCallHandler = (...call) => {
      if (!signal.aborted) getOptions().onToolCall(...call)
    }
    try {
      await runRealtimeTextCapture({apiFetch, text, buildSessionUpdate, onToolCall}, device)
      return true
    } catch (error) {
      console.warn('[Voice] What was said could not be read either', error)
      return false
    }
  }

  function fail(error: unknown) {
    if (signal.aborted) return
    if (phase === 'connecting') return dispose(error)
    console.warn('[Voice]', error)
    if (phase !== 'recording') return
    const {captureFailed, onlySound} = systemCopy.voice
    // Sound that is to be kept is worth recording even if nobody understands it.
    if (recording) return show({error: getUserFacingMessage(error, onlySound)})
    if (!manualResponseOnVad && (isConnected || getUnparsedTranscript() !== ''))
      return onAudioLost(error)
    reportEnd('unpriced')
    show({
      state: 'error',
      error: getUserFacingMessage(error, getOptions().failedText ?? captureFailed),
    })
    // A phone hears on until the connection is closed, too.
    dispose(error)
  }

  function loseConnection(reason: string) {
    if (signal.aborted) return
    if (isConnected) reportEnd('unpriced')
    isConnected = false
    dialogue?.settleDrainWaiters()
    fail(new Error(reason))
  }

  async function listen(webRtc: WebRtc) {
    const stream = await acquire(openMicrophone(webRtc), closeStream)
    closeMicrophone = () => {
      microphoneScope.dispose()
      closeStream(stream)
    }
    track = stream.getAudioTracks()[0]
    if (!track) throw noAccess()
    track.addEventListener('ended', () => {
      isMicrophoneGone = true
      fail(noAccess())
    })
    const connection = webRtc.createConnection()
    addCleanup(() => connection.close())
    const sender = connection.addTrack(track, stream)
    let bars = createInitialTandeoWaveformBars()
    const stopLevels = sampleLevels({pc: connection, track, sender}, clock, level => {
      bars = getNextTandeoWaveformBars(bars, level)
      show({bars})
    })
    microphoneScope.addCleanup(stopLevels)
    connection.addEventListener('connectionstatechange', () => {
      if (connection.connectionState === 'failed') {
        loseConnection('Realtime WebRTC connection failed')
      }
    })
    return connection
  }

  /** Resolves when the service is there and its channel open. */
  async function connect(connection: PeerConnection, token: Promise<RealtimeToken>) {
    const opened = new Promise<void>(resolve => {
      channel = connection.createDataChannel('oai-events')
      channel.addEventListener('open', resolve)
      channel.addEventListener('message', ({data}) => {
        // What was on its way can still come while the channel closes.
        if (!signal.aborted && !isParsedAsText) dialogue?.handleRealtimeMessage(data)
      })
      channel.addEventListener('error', () => loseConnection('Realtime data channel error'))
      channel.addEventListener('close', () => loseConnection('Realtime data channel closed'))
    })
    addCleanup(() => channel?.close())
    const sdp = await untilDisposed(createOffer(connection, clock))
    const {value, requestId: id} = await untilDisposed(token)
    requestId = id
    seconds.start()
    const {request, speechUrl} = device
    const answer = await untilDisposed(sendOffer(request, {speechUrl, token: value, sdp, signal}))
    await untilDisposed(connection.setRemoteDescription({type: 'answer', sdp: answer}))
    await untilDisposed(opened)
    isConnected = true
  }

  const send = (event: object) => {
    if (channel?.readyState === 'open') channel.send(JSON.stringify(event))
  }

  function startDialogue() {
    const update = buildSessionUpdate(getAppLocale())
    dialogue = createRealtimeDialogue(update, {
      clock,
      send,
      getOptions,
      isRecording: () => phase === 'recording',
      manualResponseOnVad,
      onTranscriptChange(text) {
        transcript = text
        show({lastTranscript: text})
      },
      onError: message => fail(new Error(message)),
      onResponse(response) {
        const {apiFetch} = getOptions()
        void usage.reportRealtimeUsage(apiFetch, requestId, response, seconds.take())
      },
    })
    send(update)
  }

  function appendAudio(buffer: SoundBuffer) {
    try {
      recording?.append(buffer, getOptions().captureAudioGain ?? 1)
    } catch (error) {
      console.warn('[Voice]', error)
      show({error: systemCopy.voice.streamSaveFailed})
    }
  }

  return {
    /** Resolves when the user is heard. */
    async start() {
      const {apiFetch, spokenToolFollowup} = getOptions()
      const webRtc = await untilDisposed(device.getWebRtcModule())
      if (!webRtc) throw new UserFacingError(systemCopy.webRtcUnavailable)
      if (captureAudio) {
        const opening = createWavRecording(files, clock, audioOwner)
        recording = await acquire(opening, file => file.discard())
      }
      if (!(await untilDisposed(microphone.requestPermission()))) throw noAccess()
      // The service makes out the token while the device gets ready.
      const token = fetchRealtimeToken(apiFetch, {clock, usage, signal})
      token.catch(() => {})
      await untilDisposed(microphone.setMode(spokenToolFollowup ? 'conversation' : 'dictation'))
      const connection = await listen(webRtc)
      const timer = clock.setTimeout(
        () => dispose(new Error('Realtime WebRTC connection timed out')),
        CONNECTING_TIMEOUT_MS,
      )
      addCleanup(() => clock.clearTimeout(timer))
      await connect(connection, token)
      startDialogue()
      if (recording)
        await untilDisposed(
          microphoneScope.acquire(microphone.capture(appendAudio), stop => stop()),
        )
      clock.clearTimeout(timer)
      phase = 'recording'
      show({state: 'recording'})
      microphoneScope.addCleanup(countSeconds(clock, count => show({recordingSeconds: count})))
    },

    /**
     * Hears no more, and resolves when the model has dealt with all that was said. Then it fails for the
     * `reason`, if something else than the user has ended it.
     */
    async finish(reason?: unknown): Promise<VoiceRecordingResult | null> {
      phase = 'finishing'
      microphoneScope.dispose()
      // By the silence that follows, the service knows that the last words are over.
      if (track) track.enabled = false
      const isHeard =
        isConnected &&
        dialogue &&
        (await untilDisposed(dialogue.finish(closeMicrophone, isMicrophoneGone)))
      closeMicrophone()
      const isAnswered = isHeard || (await untilDisposed(parseTranscriptAsText()))
      if (reason !== undefined) {
        const {brokeOff} = systemCopy.voice
        throw isAnswered ? new UserFacingError(getUserFacingMessage(reason, brokeOff)) : reason
      }
      if (!isAnswered && !recording && !getOptions().isTranscriptEnough)
        throw new UserFacingError(systemCopy.voice.realtimeTimeout)
      return recording?.finish(transcript) ?? null
    },

    /** Whether something was said that the model hasn't dealt with yet. */
    hasPendingSpeech: () => isConnected && dialogue !== undefined && dialogue.hasPendingSpeech(),

    /** False when the model can't look now, or has seen these. */
    showFrames(frames: readonly string[], frameRequestId: string): boolean {
      const isReady = manualResponseOnVad && phase === 'recording' && channel?.readyState === 'open'
      if (!isReady || !dialogue || dialogue.isResponding()) return false
      if (framesShown.has(frameRequestId)) return false
      checkFrames(frames)
      framesShown.add(frameRequestId)
      dialogue.requestResponse(...buildRealtimeImageResponseEvents(frames))
      return true
    },

    reportEnd,
    dispose,
  }
}

export type VoiceSession = ReturnType<typeof createVoiceSession>
