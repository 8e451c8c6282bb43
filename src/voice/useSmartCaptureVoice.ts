import type {ApiFetch} from '@/auth/types'
import type {AppLocale} from '@/i18n/locale'
import {systemCopy} from '@/i18n/systemCopy'

export type VoiceSessionState =
  | 'idle'
  | 'connecting'
  | 'recording'
  | 'transcribing'
  | 'parsing'
  | 'error'

export interface VoiceSessionOptions {
  apiFetch: ApiFetch
  /** What the model asks the app to do with what it heard. */
  onToolCall: (name: string, values: Record<string, unknown>) => void
  /** Tells the model its task and its tools; without it, it looks for tasks, events and notes. */
  buildSessionUpdate?: (language: AppLocale) => object
}

export interface VoiceSession {
  state: VoiceSessionState
  isRecording: boolean
  /** Connecting, or working on what was said. */
  isBusy: boolean
  /** The latest 16 levels, from 0 to 1, the newest last. */
  bars: readonly number[]
  /** Fails with a text for the user. */
  startRecording: () => Promise<void>
  /** Ends once the model has filled in what it heard; fails with a text for the user. */
  stopRecording: () => Promise<void>
  /** Ends at once and forgets what was said. */
  cancelRecording: () => void
}

const AT_REST: readonly number[] = Array.from({length: 16}, () => 0.1)

const session: VoiceSession = {
  state: 'idle',
  isRecording: false,
  isBusy: false,
  bars: AT_REST,
  startRecording: async () => {
    throw new Error(systemCopy.webRtcUnavailable)
  },
  stopRecording: async () => {},
  cancelRecording: () => {},
}

/** No build can record yet, so the session stays at rest and says so when it is started. */
export const useSmartCaptureVoice = (_options: VoiceSessionOptions): VoiceSession => session
