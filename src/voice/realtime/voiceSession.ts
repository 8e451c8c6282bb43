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
import {createWavRecording, type WavRecording, type VoiceRecordingResult} from './wav'

/**
 * `buildSessionUpdate`, `manualResponseOnVad`, `captureAudio` and `audioOwner` are read once at the
 * start; the others may change during the session.
 */
export interface VoiceSessionOptions extends DialogueOptions {
  apiFetch: ApiFetch
  /** Builds the instructions and tools; smart capture by default. */
  buildSessionUpdate?: (language: AppLocale) => RealtimeSessionUpdate
  /** The owner requests responses; the model never responds automatically. */
  manualResponseOnVad?: boolean
  /** Also saves the audio, which `stopRecording` returns. */
  captureAudio?: boolean
  /**
   * ID of the audio's owner. If set, the file survives the app's termination and
   * `recoverWavRecording` finds it.
   */
  audioOwner?: string
  /** Whether an unfinished recording is left for `recoverWavRecording` instead of being deleted. */
  mustLeaveAudio?: () => boolean
  /** From 1 to 3. */
  captureAudioGain?: number
  /** The transcript is useful without the model's response, so a missing response is no error. */
  isTranscriptEnough?: boolean
  /** Error message for failures that have no message for users. */
  failedText?: string
}

/** Dependencies of a session. */
export interface VoiceDevice extends TextCaptureDevice {
  files: Pick<Files, 'create'>
  microphone: Microphone
  getWebRtcModule: GetWebRtcModule
  /** Address of the speech service, which doesn't know the user's session. */
  speechUrl: string
  request: RequestFunction
}

export type SmartCaptureVoiceState = 'idle' | 'connecting' | 'recording' | 'parsing' | 'error'

/** State of a session as shown by its component. */
export interface VoiceSessionView {
  state: SmartCaptureVoiceState
  /** The last error message for the user. */
  error: string | null
  recordingSeconds: number
  /** The latest 16 levels from 0 to 1, newest last. */
  bars: readonly number[]
  /** Transcript of the whole session, one line per speech turn. */
  lastTranscript: string
}

/** Starts when the data channel is created. */
const CONNECTING_TIMEOUT_MS = 15_000

const createAccessError = () => new UserFacingError(systemCopy.voice.noMicAccess)

async function openMicrophone(webRtc: WebRtc): Promise<SoundStream> {
  try {
    return await webRtc.openMicrophone()
  } catch (error) {
    console.warn('[Voice] The microphone could not be opened', error)
    throw createAccessError()
  }
}

/** Returns a function that stops the timer. */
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

const MAX_FRAMES = 3
const MAX_FRAME_LENGTH = 60_000

function checkFrames(frames: readonly string[]) {
  const areImages = frames.every(frame => frame.startsWith('data:image/jpeg;base64,'))
  if (frames.length < 2 || frames.length > MAX_FRAMES || !areImages) {
    throw new Error('Screen Assistant accepts JPEG frames only.')
  }
  if (frames.some(frame => frame.length > MAX_FRAME_LENGTH)) {
    throw new Error('Screen Assistant frame is too large.')
  }
}

/**
 * One recording with its own connection, microphone and file. `show` may ignore updates after the
 * session has ended.
 */
export function createVoiceSession(
  device: VoiceDevice,
  getOptions: () => VoiceSessionOptions,
  show: (changes: Partial<VoiceSessionView>) => void,
  /**
   * Called when the recording can't continue. The owner must then call `finish`, which still
   * processes the speech so far.
   */
  onRecordingFailed: (reason: unknown) => void,
) {
  const {clock, files, microphone, usage} = device
  const {
    buildSessionUpdate = buildSmartCaptureSessionUpdate,
    manualResponseOnVad = false,
    captureAudio = false,
    audioOwner,
  } = getOptions()
  const {signal, addCleanup, untilDisposed, acquire, dispose} = createResourceScope()
  /** Resources that are needed only while the microphone is open. */
  const microphoneScope = createResourceScope()
  addCleanup(() => microphoneScope.dispose())
  const usageClock = createRealtimeSessionClock(clock)
  const sentFrameIds = new Set<string>()

  let phase: 'connecting' | 'recording' | 'finishing' = 'connecting'
  let isConnected = false
  let requestId: string | null = null
  let track: SoundTrack | undefined
  let channel: DataChannel | undefined
  let dialogue: RealtimeDialogue | undefined
  let recording: WavRecording | undefined
  let transcript = ''
  let isMicrophoneGone = false
  let closeMicrophone = () => {}

  /** Reports the remaining usage and stops the session's clock. */
  function reportEnd(reason: 'canceled' | 'unpriced') {
    const {apiFetch} = getOptions()
    void usage.reportRealtimeSessionEnd(apiFetch, requestId, usageClock.take(), reason)
    usageClock.stop()
  }

  /**
   * Fallback after a lost connection: sends the unanswered speech to the model as text. Returns
   * whether that succeeded.
   */
  async function parseTranscriptAsText(): Promise<boolean> {
    const {onTranscript, parseTranscript = true} = getOptions()
    // With `onTranscript`, the dictated field already contains the text.
    const isForModel = parseTranscript && !onTranscript && !recording && !manualResponseOnVad
    const text = isForModel && dialogue?.getUnanswered()
    if (!text) return false
    // Ignore late responses on the old connection, which would process the speech twice.
    dialogue = undefined
    // Without a network the request might never end.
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
    // If the audio is being saved, continue recording without speech recognition.
    if (recording) show({error: getUserFacingMessage(error, systemCopy.voice.onlySound)})
    else onRecordingFailed(error)
  }

  function loseConnection(reason: string) {
    if (signal.aborted) return
    if (isConnected) reportEnd('unpriced')
    isConnected = false
    dialogue?.settleDrainWaiters()
    fail(new Error(reason))
  }

  async function openConnection(webRtc: WebRtc) {
    const stream = await acquire(openMicrophone(webRtc), closeStream)
    closeMicrophone = () => {
      microphoneScope.dispose()
      closeStream(stream)
    }
    track = stream.getAudioTracks()[0]
    if (!track) throw createAccessError()
    track.addEventListener('ended', () => {
      isMicrophoneGone = true
      fail(createAccessError())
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

  /** Resolves when the data channel is open. */
  async function connect(connection: PeerConnection, token: Promise<RealtimeToken>) {
    const opened = new Promise<void>(resolve => {
      channel = connection.createDataChannel('oai-events')
      channel.addEventListener('open', resolve)
      channel.addEventListener('message', ({data}) => {
        // Messages may still arrive while the channel is closing.
        if (!signal.aborted) dialogue?.handleRealtimeMessage(data)
      })
      channel.addEventListener('error', () => loseConnection('Realtime data channel error'))
      channel.addEventListener('close', () => loseConnection('Realtime data channel closed'))
    })
    addCleanup(() => channel?.close())
    const sdp = await untilDisposed(createOffer(connection, clock))
    const {value, requestId: id} = await untilDisposed(token)
    requestId = id
    usageClock.start()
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
        void usage.reportRealtimeUsage(apiFetch, requestId, response, usageClock.take())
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
    /** Resolves when recording has started. */
    async start() {
      const {apiFetch, spokenToolFollowup} = getOptions()
      const webRtc = await untilDisposed(device.getWebRtcModule())
      if (!webRtc) throw new UserFacingError(systemCopy.webRtcUnavailable)
      if (captureAudio) {
        const opening = createWavRecording(files, clock, audioOwner)
        recording = await acquire(opening, file =>
          getOptions().mustLeaveAudio?.() ? file.leave() : file.discard(),
        )
      }
      if (!(await untilDisposed(microphone.requestPermission()))) throw createAccessError()
      // Request the token while the microphone is being opened.
      const token = fetchRealtimeToken(apiFetch, {clock, usage, signal})
      token.catch(() => {})
      await untilDisposed(microphone.setMode(spokenToolFollowup ? 'conversation' : 'dictation'))
      const connection = await openConnection(webRtc)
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
     * Stops recording and resolves when the model has processed all speech. With a `reason`,
     * rejects with that error afterwards.
     */
    async finish(reason?: unknown): Promise<VoiceRecordingResult | null> {
      phase = 'finishing'
      microphoneScope.dispose()
      // The muted microphone sends silence, by which the service detects the end of speech.
      if (track) track.enabled = false
      const isProcessed =
        isConnected &&
        dialogue &&
        (await untilDisposed(dialogue.finish(closeMicrophone, isMicrophoneGone)))
      closeMicrophone()
      const isAnswered = isProcessed || (await untilDisposed(parseTranscriptAsText()))
      if (reason !== undefined) {
        const {brokeOff} = systemCopy.voice
        throw isAnswered ? new UserFacingError(getUserFacingMessage(reason, brokeOff)) : reason
      }
      if (!isAnswered && !recording && !getOptions().isTranscriptEnough)
        throw new UserFacingError(systemCopy.voice.realtimeTimeout)
      return recording?.finish(transcript) ?? null
    },

    /** Whether there is speech that the model hasn't processed yet. */
    hasPendingSpeech: () => isConnected && dialogue !== undefined && dialogue.hasPendingSpeech(),

    /**
     * Sends screen frames to the model. Returns false if the model can't receive them now or
     * already has.
     */
    showFrames(frames: readonly string[], frameRequestId: string): boolean {
      const isReady = manualResponseOnVad && phase === 'recording' && channel?.readyState === 'open'
      if (!isReady || !dialogue || dialogue.isResponding()) return false
      if (sentFrameIds.has(frameRequestId)) return false
      checkFrames(frames)
      sentFrameIds.add(frameRequestId)
      dialogue.requestResponse(...buildRealtimeImageResponseEvents(frames))
      return true
    },

    reportEnd,
    dispose,
  }
}

export type VoiceSession = ReturnType<typeof createVoiceSession>
