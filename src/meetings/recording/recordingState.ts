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
  /** Set from the start of a recording until it has become a note or is discarded. */
  recording: StoredRecording | null
  /** Whether the audio is complete and can be uploaded. */
  isRecorded: boolean
  /** Set if the recording ended by itself. */
  wasCutOff: boolean
  /** The user's answer. Nothing is uploaded without one. */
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
