import type {CallRecordingErrorKind} from './callNote'
import type {StoredRecording} from './recordingStorage'
import type {CallRecordingTarget} from './target'

export type CallRecordingPhase =
  | 'idle'
  | 'startPrompt'
  | 'starting'
  | 'recording'
  | 'finishPrompt'
  | 'audioSavePrompt'
  | 'discarding'
  | 'processing'
  | 'success'
  | 'error'

export interface CallRecordingState {
  phase: CallRecordingPhase
  target: CallRecordingTarget | null
  /** The recording, from its start until it is a note or thrown away. */
  recording: StoredRecording | null
  /** Whether the sound is complete and can be sent. */
  isRecorded: boolean
  /** It ended by itself. */
  wasCutOff: boolean
  /** The user's own answer; without one nothing is ever sent. */
  saveAudio: boolean | null
  noteId: string | null
  workspaceId: string | null
  errorKind: CallRecordingErrorKind
  errorText: string
}

export const IDLE_RECORDING_STATE: CallRecordingState = {
  phase: 'idle',
  target: null,
  recording: null,
  isRecorded: false,
  wasCutOff: false,
  saveAudio: null,
  noteId: null,
  workspaceId: null,
  errorKind: 'retryable',
  errorText: '',
}
