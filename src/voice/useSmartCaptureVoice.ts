import {useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {useAiConsent} from '@/auth/consent/context'
import {voiceDevice} from './realtime/device'
import {createVoiceEngine, type SmartCaptureVoiceOptions} from './realtime/engine'
import type {VoiceSessionView} from './realtime/voiceSession'
import type {VoiceRecordingResult} from './realtime/wav'

export interface SmartCaptureVoiceControls extends VoiceSessionView {
  isRecording: boolean
  /** True while connecting or parsing. */
  isBusy: boolean
  /** Sends a text to the model as if it had been spoken. */
  parseText: (text: string) => Promise<void>
  /** Sends two or three screen frames to the model. Returns false if it can't receive them now. */
  submitInputImageResponse: (frames: readonly string[], requestId: string) => boolean
  /** Asks for voice consent first. Rejects with an error for `showErrorAlert`. */
  startRecording: () => Promise<void>
  /**
   * Resolves after the model has processed all speech. Rejects with an error for `showErrorAlert`.
   */
  stopRecording: () => Promise<VoiceRecordingResult | null>
  /** Ends immediately and discards pending speech. */
  cancelRecording: () => Promise<void>
  /**
   * Stops recording and waits for pending speech. Resolves to whether it was processed; `error`
   * contains the reason if not. Returns null if nothing is pending.
   */
  flushSpeech: () => Promise<boolean> | null
  /** Whether there is speech that would be lost if the session ended now. */
  hasPendingSpeech: () => boolean
}

/** Records speech and passes the model's tool calls to `onToolCall`. */
export function useSmartCaptureVoice(options: SmartCaptureVoiceOptions): SmartCaptureVoiceControls {
  const {requestAiConsent, requestVoiceConsent} = useAiConsent()
  const latest = {...options, requestAiConsent, requestVoiceConsent}
  const [engine] = useState(() => createVoiceEngine(voiceDevice, latest))
  // A layout effect, so that options are current before a child's effect starts a recording.
  useLayoutEffect(() => engine.setOptions(latest))
  useEffect(() => engine.dispose, [engine])
  const view = useSyncExternalStore(engine.subscribe, engine.get, engine.get)
  return {
    ...view,
    isRecording: view.state === 'recording',
    isBusy: view.state === 'connecting' || view.state === 'parsing',
    ...engine.controls,
  }
}
