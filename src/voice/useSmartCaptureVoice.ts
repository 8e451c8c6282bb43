import {WordedError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import type {AppLocale} from '@/i18n/locale'
import {systemCopy} from '@/i18n/systemCopy'
import type {RealtimeSessionUpdate} from './realtime/messages'
import type {ConversationOptions} from './realtime/protocol'

export type SmartCaptureVoiceState = 'idle' | 'connecting' | 'recording' | 'parsing' | 'error'

/** May change while a session runs, but for `buildSessionUpdate` and `manualResponseOnVad`. */
export interface SmartCaptureVoiceOptions extends ConversationOptions {
  apiFetch: ApiFetch
  /** Tells the model its task and its tools; without it, it looks for tasks, events and notes. */
  buildSessionUpdate?: (language: AppLocale) => RealtimeSessionUpdate
  /** The owner decides when the model answers. */
  manualResponseOnVad?: boolean
  /** Also keeps the sound, which `stopRecording` then gives. */
  captureAudio?: boolean
  /** From 1 to 3. */
  captureAudioGain?: number
  /**
   * Another session begins, so this one has to end as its check mark ends it. It is stopped when this
   * is left out; whoever keeps the sound does it here, or the file is lost.
   */
  onInterrupted?: () => void
}

export interface VoiceRecordingResult {
  /** A WAV file, which now belongs to the caller. */
  uri: string
  durationSeconds: number
  transcript: string
  waveform: readonly number[]
}

export interface SmartCaptureVoiceControls {
  state: SmartCaptureVoiceState
  /** What went wrong last, in words for the user. */
  error: string | null
  isRecording: boolean
  /** Connecting, or working on what was said. */
  isBusy: boolean
  recordingSeconds: number
  /** The latest 16 levels, from 0 to 1, the newest last. */
  bars: readonly number[]
  /** All that was said, a line for each piece. */
  lastTranscript: string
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
}

const AT_REST: readonly number[] = Array.from({length: 16}, () => 0.1)

const session: SmartCaptureVoiceControls = {
  state: 'idle',
  error: null,
  isRecording: false,
  isBusy: false,
  recordingSeconds: 0,
  bars: AT_REST,
  lastTranscript: '',
  parseText: async () => {},
  submitInputImageResponse: () => false,
  startRecording: async () => {
    throw new WordedError(systemCopy.webRtcUnavailable)
  },
  stopRecording: async () => null,
  cancelRecording: async () => {},
}

/** No build can record yet, so the session stays at rest and says so when it is started. */
export const useSmartCaptureVoice = (
  _options: SmartCaptureVoiceOptions,
): SmartCaptureVoiceControls => session
