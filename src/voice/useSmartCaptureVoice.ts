import {useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {useAiConsent} from '@/auth/consent/context'
import {voiceDevice} from './realtime/device'
import {createVoiceEngine, type SmartCaptureVoiceOptions} from './realtime/engine'
import type {VoiceSessionView} from './realtime/voiceSession'
import type {VoiceRecordingResult} from './realtime/wav'

export interface SmartCaptureVoiceControls extends VoiceSessionView {
  isRecording: boolean
  /** Connecting, or working on what was said. */
  isBusy: boolean
  /** Has the model work on a text as if it had been said. */
  parseText: (text: string) => Promise<void>
  /** Shows the model two or three frames of the screen; false when it can't look now. */
  submitInputImageResponse: (frames: readonly string[], requestId: string) => boolean
  /** Asks for the user's consent first. A failure is for `tellFailure`. */
  startRecording: () => Promise<void>
  /** Ends once the model has filled in what it heard. A failure is for `tellFailure`. */
  stopRecording: () => Promise<VoiceRecordingResult | null>
  /** Ends at once and forgets what was said. */
  cancelRecording: () => Promise<void>
  /**
   * For whoever needs the last words: ends a recording, and answers whether they were understood. Null when
   * nothing is being said or worked in. Why it failed stands in `error`.
   */
  flushSpeech: () => Promise<boolean> | null
  /** Whether something was said that would be lost now. */
  hasPendingSpeech: () => boolean
}

/** Listens to the user and has the speech model call what `onToolCall` carries out. */
export function useSmartCaptureVoice(options: SmartCaptureVoiceOptions): SmartCaptureVoiceControls {
  const {requestAiConsent, requestVoiceConsent} = useAiConsent()
  const latest = {...options, requestAiConsent, requestVoiceConsent}
  const [engine] = useState(() => createVoiceEngine(voiceDevice, latest))
  // Before the effects of whoever starts as soon as it is there.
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
