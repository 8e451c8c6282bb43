import {getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {miscCopy} from '@/i18n/miscCopy'
import {createStore} from '@/platform/createStore'
import type {VoiceRecordingResult} from '@/voice/realtime/wav'
import type {NoteAudioBlockAttributes} from '../kit/messages'
import {type UploadedAudio, uploadNoteAudio} from '../media/uploads'
import {mediaBlock, normalizeUploadedAudioDuration, withTimeout} from './blocks'

const UPLOAD_LIMIT_MS = 45_000
/** Long enough to see what was understood. */
const PREVIEW_MS = 1000

interface VoiceNoteNeeds {
  apiFetch: ApiFetch
  stopRecording: () => Promise<Partial<VoiceRecordingResult> | null>
  cancelRecording: () => Promise<void>
  recordingSeconds: () => number
  lastTranscript: () => string
  /** Settles when the note has it, or when nobody wants it any more. */
  insert: (block: NoteAudioBlockAttributes, isWanted: () => boolean) => Promise<unknown>
  /** Stores the transcript beside the sound; null once neither is needed. */
  persistTranscript: (recording: {transcript: string; durationSeconds: number} | null) => void
  removeFile: (uri: string) => void
  /** It stays on the device until the note is opened again. */
  releaseFile: (uri: string) => void
  /** What is recorded in a new note goes with it. */
  isDraft: () => boolean
  wait: (ms: number) => Promise<void>
}

type InterruptedRecording = Pick<VoiceRecordingResult, 'uri' | 'durationSeconds' | 'transcript'>

interface Recording {
  uri: string
  seconds: number
  transcript: string
  upload?: Promise<UploadedAudio>
  /** On its way into the note. */
  insertion?: Promise<unknown>
}

interface VoiceNoteState {
  isFinishing: boolean
  error: string | null
  /** What was understood, as the model or the service words it. */
  dictation: string
  /** A recording that could not be sent: it can be sent again, or discarded. */
  canRetry: boolean
  /** How long the recording is, if it comes from an earlier time. */
  restoredSeconds: number | null
  /** The note can be closed: the recording is finished, and comes back with it. */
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

/** From the check mark under a recording to its player in the note. */
export function createVoiceNote(needs: VoiceNoteNeeds) {
  const state = createStore(IDLE_STATE)
  let recording: Recording | null = null

  async function stop(): Promise<Recording> {
    const seconds = Math.max(1, needs.recordingSeconds())
    const result = await needs.stopRecording()
    if (!result?.uri) throw new UserFacingError(miscCopy.blocks.noRecording)
    // The model may have delivered its text while the recording was being stopped.
    const {dictation} = state.get()
    const heard = [dictation, result.transcript, needs.lastTranscript()]
    const transcript = heard.map(text => text?.trim()).find(Boolean) ?? ''
    const durationSeconds = result.durationSeconds || seconds
    if (transcript !== '') needs.persistTranscript({transcript, durationSeconds})
    return {uri: result.uri, seconds: durationSeconds, transcript}
  }

  function deleteRecording({uri}: Recording) {
    needs.removeFile(uri)
    needs.persistTranscript(null)
  }

  /** The sound stays on the device until the note has it. */
  async function insertRecording(sent: Recording, {id, url, duration}: UploadedAudio) {
    const seconds = normalizeUploadedAudioDuration(duration, sent.seconds)
    const {transcript} = sent
    const block = mediaBlock({id, prefix: 'note-audio', url, duration: seconds, transcript})
    sent.insertion ??= needs.insert(block, () => recording === sent)
    await sent.insertion
    if (recording !== sent) return
    recording = null
    deleteRecording(sent)
    state.set(IDLE_STATE)
  }

  async function show(transcript: string) {
    if (transcript === '') return
    state.change({dictation: transcript})
    await needs.wait(PREVIEW_MS)
  }

  /** One upload for each try; one that only takes long goes on and counts when it ends. */
  function upload(sent: Recording) {
    sent.upload ??= uploadNoteAudio(needs.apiFetch, {uri: sent.uri, prefix: 'note-audio'})
    sent.upload.then(
      reply => {
        const isWaitedFor = recording !== sent || state.get().isFinishing
        if (!isWaitedFor && reply.url !== '') void insertRecording(sent, reply)
      },
      () => (sent.upload = undefined),
    )
    return withTimeout(sent.upload, UPLOAD_LIMIT_MS, miscCopy.blocks.audioSaveTimeout)
  }

  async function finish() {
    if (state.get().isFinishing) return
    state.change({isFinishing: true, error: null})
    try {
      const sent = recording ?? (await stop())
      recording = sent
      state.change({canCloseNote: state.get().restoredSeconds !== null || !needs.isDraft()})
      const [reply] = await Promise.all([upload(sent), show(sent.transcript)])
      // Discarded meanwhile.
      if (recording !== sent) return
      if (reply.url === '') {
        sent.upload = undefined
        throw new UserFacingError(miscCopy.blocks.noAudioUrl)
      }
      const heard = reply.transcript.trim()
      if (sent.transcript === '' && heard !== '') {
        sent.transcript = heard
        await show(heard)
      }
      await insertRecording(sent, reply)
    } catch (error) {
      console.warn('A voice note could not be finished', error)
      const text = getUserFacingMessage(error, miscCopy.blocks.audioBlockFailed)
      state.change({isFinishing: false, error: text, canRetry: recording !== null})
      if (!recording) await needs.cancelRecording()
    }
  }

  async function cancel() {
    if (recording) deleteRecording(recording)
    recording = null
    state.set(IDLE_STATE)
    await needs.cancelRecording()
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    begin: () => state.set(IDLE_STATE),
    fail: (error: unknown) =>
      state.change({error: getUserFacingMessage(error, miscCopy.blocks.recordStartFailed)}),
    dictate: (text: string) => state.change({dictation: text.trim()}),
    finish,
    /** What was being recorded when the app was killed goes into the note as if it had been ended there. */
    async restore({uri, durationSeconds, transcript}: InterruptedRecording) {
      recording = {uri, seconds: durationSeconds, transcript}
      state.change({restoredSeconds: durationSeconds})
      await finish()
    },
    cancel,
    /** The note closes. */
    async leave() {
      if (recording && state.get().canCloseNote) {
        needs.releaseFile(recording.uri)
        recording = null
      }
      await cancel()
    },
  }
}
