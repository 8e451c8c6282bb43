import {getUserFacingMessage} from '@/auth/api/errors'
import type {AiConsentContextValue} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import {systemCopy} from '@/i18n/systemCopy'
import {createStore} from '@/platform/createStore'
import type {ToolCallHandler} from '../capture/types'
import {createInitialTandeoWaveformBars} from './levels'
import {
  createVoiceSession,
  type VoiceDevice,
  type VoiceSession,
  type VoiceSessionOptions,
  type VoiceSessionView,
} from './voiceSession'
import {runRealtimeTextCapture, type TextCaptureDevice} from './textCapture'
import type {createMicrophoneLock} from './microphoneLock'
import type {VoiceRecordingResult} from './wav'

export interface SmartCaptureVoiceOptions extends VoiceSessionOptions {
  /**
   * Another session begins, so this one has to end as its check mark ends it. It is stopped when this
   * is left out; whoever keeps the sound does it here, or the file is lost.
   */
  onInterrupted?: () => void
  /** The text outlasts its field: what was said is still added to it when that goes. */
  outlastsOwner?: boolean
}

type EngineOptions = SmartCaptureVoiceOptions &
  Pick<AiConsentContextValue, 'requestAiConsent' | 'requestVoiceConsent'>

export interface EngineDevice extends VoiceDevice, TextCaptureDevice {
  microphoneLock: ReturnType<typeof createMicrophoneLock>
}

const IDLE_VIEW: VoiceSessionView = {
  state: 'idle',
  error: null,
  recordingSeconds: 0,
  bars: createInitialTandeoWaveformBars(),
  lastTranscript: '',
}

/** The recordings of one owner, one after the other. */
export function createVoiceEngine(device: EngineDevice, firstOptions: EngineOptions) {
  let options = firstOptions
  const getOptions = () => options
  const view = createStore(IDLE_VIEW)
  let current: VoiceSession | null = null
  /** Whoever was still asking for consent when something else was wanted gives up. */
  let latestRequest = 0
  /** The words of the recording that has ended, as long as they are being worked in. */
  let pendingSpeech: Promise<boolean> | null = null

  /** Gives back all that the session has opened. */
  async function endSession() {
    latestRequest += 1
    const session = current
    current = null
    session?.dispose()
    if (session) await device.microphoneLock.release(session)
  }

  async function startRecording(): Promise<void> {
    latestRequest += 1
    const wish = latestRequest
    if (!(await options.requestVoiceConsent()) || wish !== latestRequest) return
    void endSession()
    const show = (changes: Partial<VoiceSessionView>) => {
      if (current !== session) return
      view.change(changes)
      // What went wrong stays to be read.
      if (changes.state === 'error') void endSession()
    }
    const session: VoiceSession = createVoiceSession(device, getOptions, show, reason => {
      if (current === session) stop(reason).catch(() => {})
    })
    current = session
    device.microphoneLock.acquire(session, interrupt)
    view.set({...IDLE_VIEW, state: 'connecting'})
    try {
      await session.start()
    } catch (error) {
      session.dispose()
      // Cancelled or overtaken: nobody waits for it any more.
      if (current !== session) return
      view.change({
        state: 'error',
        error: getUserFacingMessage(error, systemCopy.voice.recordStartFailed),
      })
      await endSession()
      throw error
    }
  }

  async function finish(session: VoiceSession, reason: unknown) {
    view.change({state: 'parsing', error: null})
    try {
      const result = await session.finish(reason)
      view.change({state: 'idle'})
      return result
    } catch (error) {
      if (current !== session) return null
      const {failedText = systemCopy.voice.captureFailed} = options
      view.change({state: 'error', error: getUserFacingMessage(error, failedText)})
      throw error
    } finally {
      if (current === session) {
        session.reportEnd('unpriced')
        await endSession()
      }
    }
  }

  /** With a `reason`, it fails for that once the words are worked in. */
  function stop(reason?: unknown): Promise<VoiceRecordingResult | null> {
    if (!current || view.get().state !== 'recording') return Promise.resolve(null)
    const finished = finish(current, reason)
    const words = finished.then(
      () => true,
      () => false,
    )
    pendingSpeech = words
    void words.then(() => {
      if (pendingSpeech === words) pendingSpeech = null
    })
    return finished
  }

  /** Whoever ends the recording, what was said before is waited for. */
  function flushSpeech(): Promise<boolean> | null {
    stop().catch(() => {})
    return pendingSpeech
  }

  async function cancelRecording(): Promise<void> {
    current?.reportEnd('canceled')
    const ended = endSession()
    view.set(IDLE_VIEW)
    await ended
  }

  function interrupt() {
    const {state} = view.get()
    if (state === 'connecting') void cancelRecording()
    if (state !== 'recording') return
    if (options.onInterrupted) options.onInterrupted()
    else stop().catch(() => {})
  }

  async function parseText(input: string): Promise<void> {
    const text = input.trim()
    const {apiFetch, buildSessionUpdate, requestAiConsent} = options
    if (text === '') return
    if (!(await requestAiConsent(TEXT_CONSENT_REQUEST))) return
    const wish = latestRequest
    const conclude = (changes: Partial<VoiceSessionView>) => {
      if (wish === latestRequest) view.change(changes)
    }
    view.change({state: 'parsing', error: null})
    try {
      const onToolCall: ToolCallHandler = (...call) => options.onToolCall(...call)
      await runRealtimeTextCapture({apiFetch, text, buildSessionUpdate, onToolCall}, device)
      conclude({state: 'idle'})
    } catch (error) {
      conclude({state: 'error', error: getUserFacingMessage(error, systemCopy.voice.parseFailed)})
      throw error
    }
  }

  return {
    get: view.get,
    subscribe: view.subscribe,
    setOptions: (next: EngineOptions) => void (options = next),
    /** Its owner is gone. */
    dispose: () => {
      if (options.outlastsOwner && flushSpeech()) return
      void endSession()
      view.set(IDLE_VIEW)
    },
    controls: {
      parseText,
      submitInputImageResponse: (frames: readonly string[], requestId: string) =>
        current?.showFrames(frames, requestId) ?? false,
      startRecording,
      stopRecording: () => stop(),
      cancelRecording,
      flushSpeech,
      hasPendingSpeech: () => pendingSpeech !== null || (current?.hasPendingSpeech() ?? false),
    },
  }
}
