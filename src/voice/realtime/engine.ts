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
import {runRealtimeTextCapture} from './textCapture'
import type {createMicrophoneLock} from './microphoneLock'
import type {VoiceRecordingResult} from './wav'

export interface SmartCaptureVoiceOptions extends VoiceSessionOptions {
  /**
   * Called when another session starts, which requires this one to stop. Without it,
   * `stopRecording` is called. Sessions that keep their audio must set it, or the file is lost.
   */
  onInterrupted?: () => void
  /**
   * Set if the text outlives its field: the last words are still added after the field is
   * unmounted.
   */
  outlastsOwner?: boolean
}

type EngineOptions = SmartCaptureVoiceOptions &
  Pick<AiConsentContextValue, 'requestAiConsent' | 'requestVoiceConsent'>

export interface EngineDevice extends VoiceDevice {
  microphoneLock: ReturnType<typeof createMicrophoneLock>
}

const IDLE_VIEW: VoiceSessionView = {
  state: 'idle',
  error: null,
  recordingSeconds: 0,
  bars: createInitialTandeoWaveformBars(),
  lastTranscript: '',
}

/** Runs the recordings of one component, one at a time. */
export function createVoiceEngine(device: EngineDevice, firstOptions: EngineOptions) {
  let options = firstOptions
  const getOptions = () => options
  const view = createStore(IDLE_VIEW)
  let current: VoiceSession | null = null
  /**
   * Incremented by every start and end, so that a start still waiting for consent can detect that
   * it is outdated.
   */
  let latestRequest = 0
  /** Resolves when the last recording's speech was processed; null otherwise. */
  let pendingSpeech: Promise<boolean> | null = null

  /** Closes all resources of the session. */
  async function endSession() {
    latestRequest += 1
    const session = current
    current = null
    session?.dispose()
    if (session) await device.microphoneLock.release(session)
  }

  async function startRecording(): Promise<void> {
    latestRequest += 1
    const request = latestRequest
    if (!(await options.requestVoiceConsent()) || request !== latestRequest) return
    void endSession()
    const show = (changes: Partial<VoiceSessionView>) => {
      if (current === session) view.change(changes)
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
      // Canceled or replaced by another start, so the error is irrelevant.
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

  /** With a `reason`, processes the pending speech and then rejects with that error. */
  function stop(reason?: unknown): Promise<VoiceRecordingResult | null> {
    if (!current || view.get().state !== 'recording') return Promise.resolve(null)
    const finished = finish(current, reason)
    const processed = finished.then(
      () => true,
      () => false,
    )
    pendingSpeech = processed
    void processed.then(() => {
      if (pendingSpeech === processed) pendingSpeech = null
    })
    return finished
  }

  /** Also waits for a recording that has already been stopped. */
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
    const request = latestRequest
    const showIfCurrent = (changes: Partial<VoiceSessionView>) => {
      if (request === latestRequest) view.change(changes)
    }
    view.change({state: 'parsing', error: null})
    try {
      const onToolCall: ToolCallHandler = (...call) => options.onToolCall(...call)
      await runRealtimeTextCapture({apiFetch, text, buildSessionUpdate, onToolCall}, device)
      showIfCurrent({state: 'idle'})
    } catch (error) {
      showIfCurrent({
        state: 'error',
        error: getUserFacingMessage(error, systemCopy.voice.parseFailed),
      })
      throw error
    }
  }

  return {
    get: view.get,
    subscribe: view.subscribe,
    setOptions: (next: EngineOptions) => void (options = next),
    /** Called when the component is unmounted. */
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
