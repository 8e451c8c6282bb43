import {WordedError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import type {AppLocale} from '@/i18n/locale'
import {systemCopy} from '@/i18n/systemCopy'
import type {RealtimeSessionUpdate} from './realtime/messages'
import type {ConversationOptions} from './realtime/protocol'

export type VoiceSessionState =
  | 'idle'
  | 'connecting'
  | 'recording'
  | 'transcribing'
  | 'parsing'
  | 'error'

export interface VoiceSessionOptions extends ConversationOptions {
  apiFetch: ApiFetch
  /** Tells the model its task and its tools; without it, it looks for tasks, events and notes. */
  buildSessionUpdate?: (language: AppLocale) => RealtimeSessionUpdate
  /** The owner decides when the model answers. */
  manualResponseOnVad?: boolean
  /** Also keeps the sound, which `stopRecording` then gives. */
  captureAudio?: boolean
  /** From 1 to 3. */
  captureAudioGain?: number
}

export interface VoiceRecordingResult {
  /** A WAV file, which now belongs to the caller. */
  uri: string
  durationSeconds: number
  transcript: string
  waveform: readonly number[]
}

export interface VoiceSession {
  state: VoiceSessionState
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
  /** Fails with a text for the user. */
  startRecording: () => Promise<void>
  /** Ends once the model has filled in what it heard; fails with a text for the user. */
  stopRecording: () => Promise<VoiceRecordingResult | null>
  /** Ends at once and forgets what was said. */
  cancelRecording: () => Promise<void>
}

const AT_REST: readonly number[] = Array.from({length: 16}, () => 0.1)

const session: VoiceSession = {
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
export const useSmartCaptureVoice = (_options: VoiceSessionOptions): VoiceSession => session
