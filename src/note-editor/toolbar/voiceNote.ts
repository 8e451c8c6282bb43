import {failureText, WordedError} from '@/auth/api/errors'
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
  insert: (block: NoteAudioBlockAttributes) => void
  removeFile: (uri: string) => void
  /** It stays on the device until the note is opened again. */
  releaseFile: (uri: string) => void
  wait: (ms: number) => Promise<void>
}

type CutOffSound = Pick<VoiceRecordingResult, 'uri' | 'durationSeconds'>

interface Recording {
  uri: string
  seconds: number
  transcript: string
  upload?: Promise<UploadedAudio>
}

interface VoiceNoteState {
  isFinishing: boolean
  error: string | null
  /** What was understood, as the model or the service words it. */
  dictation: string
  /** A recording that could not be sent: it can be sent again, or discarded. */
  isKept: boolean
  /** How long the recording is, if it comes from before the app was killed. */
  restoredSeconds: number | null
}

const AT_REST: VoiceNoteState = {
  isFinishing: false,
  error: null,
  dictation: '',
  isKept: false,
  restoredSeconds: null,
}

/** From the check mark under a recording to its player in the note. */
export function createVoiceNote(needs: VoiceNoteNeeds) {
  const state = createStore(AT_REST)
  let recording: Recording | null = null

  async function stop(): Promise<Recording> {
    const seconds = Math.max(1, needs.recordingSeconds())
    const result = await needs.stopRecording()
    if (!result?.uri) throw new WordedError(miscCopy.blocks.noRecording)
    // The model may have delivered its text while the recording was being stopped.
    const {dictation} = state.get()
    const heard = [dictation, result.transcript, needs.lastTranscript()]
    const transcript = heard.map(text => text?.trim()).find(Boolean) ?? ''
    return {uri: result.uri, seconds: result.durationSeconds || seconds, transcript}
  }

  function put(sent: Recording, {id, url, duration}: UploadedAudio) {
    recording = null
    const seconds = normalizeUploadedAudioDuration(duration, sent.seconds)
    const {transcript} = sent
    needs.insert(mediaBlock({id, prefix: 'note-audio', url, duration: seconds, transcript}))
    needs.removeFile(sent.uri)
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
        if (isWaitedFor || reply.url === '') return
        put(sent, reply)
        state.set(AT_REST)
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
      const [reply] = await Promise.all([upload(sent), show(sent.transcript)])
      // Discarded meanwhile.
      if (recording !== sent) return
      if (reply.url === '') {
        sent.upload = undefined
        throw new WordedError(miscCopy.blocks.noAudioUrl)
      }
      const heard = reply.transcript.trim()
      if (sent.transcript === '' && heard !== '') {
        sent.transcript = heard
        await show(heard)
      }
      put(sent, reply)
      state.set(AT_REST)
    } catch (error) {
      console.warn('A voice note could not be finished', error)
      const text = failureText(error, miscCopy.blocks.audioBlockFailed)
      state.change({isFinishing: false, error: text, isKept: recording !== null})
      if (!recording) await needs.cancelRecording()
    }
  }

  async function cancel() {
    if (recording) needs.removeFile(recording.uri)
    recording = null
    state.set(AT_REST)
    await needs.cancelRecording()
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    begin: () => state.set(AT_REST),
    fail: (error: unknown) =>
      state.change({error: failureText(error, miscCopy.blocks.recordStartFailed)}),
    dictate: (text: string) => state.change({dictation: text.trim()}),
    finish,
    /** What was being recorded when the app was killed goes into the note as if it had been ended there. */
    async restore({uri, durationSeconds}: CutOffSound) {
      recording = {uri, seconds: durationSeconds, transcript: ''}
      state.change({restoredSeconds: durationSeconds})
      await finish()
    },
    cancel,
    /** The note closes, of which nobody is asked for the sake of a restored recording. */
    async leave() {
      if (recording && state.get().restoredSeconds !== null) {
        needs.releaseFile(recording.uri)
        recording = null
      }
      await cancel()
    },
  }
}
