import {getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {miscCopy} from '@/i18n/miscCopy'
import {createStore} from '@/platform/createStore'
import type {VoiceRecordingResult} from '@/voice/realtime/wav'
import type {NoteAudioBlockAttributes} from '../kit/messages'
import {type UploadedAudio, uploadNoteAudio} from '../media/uploads'
import {createMediaBlock, normalizeUploadedAudioDuration, withTimeout} from './blocks'

const UPLOAD_TIMEOUT_MS = 45_000
/** Time in which the user can read the transcript before the panel closes. */
const PREVIEW_MS = 1000

interface VoiceNoteDependencies {
  apiFetch: ApiFetch
  stopRecording: () => Promise<Partial<VoiceRecordingResult> | null>
  cancelRecording: () => Promise<void>
  recordingSeconds: () => number
  lastTranscript: () => string
  /** Inserts the block. Resolves when it is in the note, or when `isWanted` returns false. */
  insert: (block: NoteAudioBlockAttributes, isWanted: () => boolean) => Promise<unknown>
  /** Stores the recording's transcript on the device; null deletes it. */
  persistTranscript: (recording: {transcript: string; durationSeconds: number} | null) => void
  removeFile: (uri: string) => void
  /** Stops using the file, but keeps it on the device until the note is opened again. */
  releaseFile: (uri: string) => void
  /** Whether the note is a draft. Recordings of a draft are deleted with it. */
  isDraft: () => boolean
  isSessionOver: () => boolean
  wait: (ms: number) => Promise<void>
}

type InterruptedRecording = Pick<VoiceRecordingResult, 'uri' | 'durationSeconds' | 'transcript'>

interface Recording {
  uri: string
  seconds: number
  transcript: string
  upload?: Promise<UploadedAudio>
  /** Set once the recording is being inserted into the note. */
  insertion?: Promise<unknown>
}

interface VoiceNoteState {
  isFinishing: boolean
  error: string | null
  /** The transcript, from the speech model or from the service. */
  dictation: string
  /** Whether the upload has failed. The user can then retry or discard the recording. */
  canRetry: boolean
  /** Length of a restored recording; null for a new one. */
  restoredSeconds: number | null
  /** Whether the note can be closed without losing the recording, which is restored when the note is opened again. */
  canCloseNote: boolean
}

const IDLE_STATE: VoiceNoteState = {
  isFinishing: false,
  error: null,
  dictation: '',
  canRetry: false,
  restoredSeconds: null,
  canCloseNote: false,
}

/** Finishes a recording: uploads it and inserts it into the note with its transcript. */
export function createVoiceNote(dependencies: VoiceNoteDependencies) {
  const state = createStore(IDLE_STATE)
  let recording: Recording | null = null

  async function stop(): Promise<Recording> {
    const seconds = Math.max(1, dependencies.recordingSeconds())
    const result = await dependencies.stopRecording()
    if (!result?.uri) throw new UserFacingError(miscCopy.blocks.noRecording)
    // The model may have delivered its text while the recording was being stopped.
    const {dictation} = state.get()
    const candidates = [dictation, result.transcript, dependencies.lastTranscript()]
    const transcript = candidates.map(text => text?.trim()).find(Boolean) ?? ''
    const durationSeconds = result.durationSeconds || seconds
    if (transcript !== '') dependencies.persistTranscript({transcript, durationSeconds})
    return {uri: result.uri, seconds: durationSeconds, transcript}
  }

  function deleteRecording({uri}: Recording) {
    dependencies.removeFile(uri)
    dependencies.persistTranscript(null)
  }

  /** Inserts the recording into the note, and only then deletes its file. */
  async function insertRecording(sent: Recording, {id, url, duration}: UploadedAudio) {
    const seconds = normalizeUploadedAudioDuration(duration, sent.seconds)
    const {transcript} = sent
    const block = createMediaBlock({id, prefix: 'note-audio', url, duration: seconds, transcript})
    sent.insertion ??= dependencies.insert(block, () => recording === sent)
    await sent.insertion
    if (recording !== sent) return
    recording = null
    deleteRecording(sent)
    state.set(IDLE_STATE)
  }

  async function show(transcript: string) {
    if (transcript === '') return
    state.change({dictation: transcript})
    await dependencies.wait(PREVIEW_MS)
  }

  /**
   * Starts the upload, or continues to wait for a running one. An upload that finishes after the timeout still inserts
   * the recording.
   */
  function upload(sent: Recording) {
    sent.upload ??= uploadNoteAudio(dependencies.apiFetch, sent.uri)
    sent.upload.then(
      reply => {
        const isWaitedFor = recording !== sent || state.get().isFinishing
        if (!isWaitedFor && reply.url !== '') void insertRecording(sent, reply)
      },
      () => (sent.upload = undefined),
    )
    return withTimeout(sent.upload, UPLOAD_TIMEOUT_MS, miscCopy.blocks.audioSaveTimeout)
  }

  async function finish() {
    if (state.get().isFinishing) return
    state.change({isFinishing: true, error: null})
    try {
      const sent = recording ?? (await stop())
      recording = sent
      state.change({canCloseNote: state.get().restoredSeconds !== null || !dependencies.isDraft()})
      const [reply] = await Promise.all([upload(sent), show(sent.transcript)])
      // The user has discarded the recording in the meantime.
      if (recording !== sent) return
      if (reply.url === '') {
        sent.upload = undefined
        throw new UserFacingError(miscCopy.blocks.noAudioUrl)
      }
      const transcriptFromService = reply.transcript.trim()
      if (sent.transcript === '' && transcriptFromService !== '') {
        sent.transcript = transcriptFromService
        await show(transcriptFromService)
      }
      await insertRecording(sent, reply)
    } catch (error) {
      console.warn('A voice note could not be finished', error)
      const text = getUserFacingMessage(error, miscCopy.blocks.audioBlockFailed)
      state.change({isFinishing: false, error: text, canRetry: recording !== null})
      if (!recording) await dependencies.cancelRecording()
    }
  }

  async function cancel() {
    if (recording) deleteRecording(recording)
    recording = null
    state.set(IDLE_STATE)
    await dependencies.cancelRecording()
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    begin: () => state.set(IDLE_STATE),
    fail: (error: unknown) =>
      state.change({error: getUserFacingMessage(error, miscCopy.blocks.recordStartFailed)}),
    dictate: (text: string) => state.change({dictation: text.trim()}),
    finish,
    /** Inserts a recording that was interrupted when the app was terminated. */
    async restore({uri, durationSeconds, transcript}: InterruptedRecording) {
      recording = {uri, seconds: durationSeconds, transcript}
      state.change({restoredSeconds: durationSeconds})
      await finish()
    },
    cancel,
    /** Called when the note closes. */
    async leave() {
      if (recording && (state.get().canCloseNote || dependencies.isSessionOver())) {
        dependencies.releaseFile(recording.uri)
        recording = null
      }
      await cancel()
    },
  }
}
