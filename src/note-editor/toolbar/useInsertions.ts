import {useEffect, useState, useSyncExternalStore} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {isSomebodySignedIn, useAuth} from '@/auth/AuthProvider'
import {miscCopy} from '@/i18n/miscCopy'
import {files} from '@/platform/files'
import {filePickers} from '@/platform/pickers'
import {useLatestFunctions} from '@/ui/useLatestFunctions'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {buildNoteDictationSessionUpdate} from '@/voice/realtime/sessionUpdates'
import {recoverWavRecording} from '@/voice/realtime/wav'
import {useSmartCaptureVoice} from '@/voice/useSmartCaptureVoice'
import type {NoteAudioBlockAttributes} from '../kit/messages'
import {isDraftNoteId} from '../draftNote'
import {insertWhenEditable} from '../kit/insertWhenEditable'
import type {EditorHandle} from '../kit/types'
import {insertAudioFile, insertVideoFile} from './insertFile'
import {noteRecordingKey} from './noteRecordingKey'
import {recordingTranscripts} from './recordingTranscripts'
import {createVoiceNote} from './voiceNote'

/** Inserts an image, which the editor page uploads itself. */
export function useImageInsertion(onRequestImage: (() => Promise<unknown>) | undefined) {
  const {isBusy, run} = useSingleFlight()
  const [error, setError] = useState<string | null>(null)
  async function insert() {
    setError(null)
    try {
      await onRequestImage?.()
    } catch (reason) {
      console.warn('An image could not be added', reason)
      setError(miscCopy.blocks.imageFailed)
    }
  }
  return {isRunning: isBusy, error, insert: () => run(insert), closeError: () => setError(null)}
}

/** Inserts an audio or video file from the device. */
export function useFileInsertion(editor: EditorHandle) {
  const {apiFetch} = useAuth()
  const [step, setStep] = useState<{kind: 'audio' | 'video'; text: string} | null>(null)
  const [error, setError] = useState<string | null>(null)
  async function insert(kind: 'audio' | 'video') {
    if (step) return
    setError(null)
    const {audioFileFailed, videoFailed} = miscCopy.blocks
    const dependencies = {
      apiFetch,
      onStep: (text: string) => setStep({kind, text}),
      insert: (block: NoteAudioBlockAttributes) =>
        insertWhenEditable(editor, () => editor.insertAudioBlock(block)),
    }
    try {
      const file = await filePickers.pickFile(`${kind}/*`)
      if (!file) return
      if (kind === 'audio') await insertAudioFile(file, dependencies)
      else setError(await insertVideoFile(file, dependencies))
    } catch (reason) {
      console.warn('A file could not be added', reason)
      setError(getUserFacingMessage(reason, kind === 'audio' ? audioFileFailed : videoFailed))
    }
    setStep(null)
  }
  return {step, error, insert, closeError: () => setError(null)}
}

const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))

interface VoiceNoteOptions {
  editor: EditorHandle
  noteId: string
  canEdit: boolean
  /**
   * Called when the recording was inserted into the editor page. Resolves once the note is persisted outside the page.
   */
  onInserted: () => Promise<void>
  /**
   * Called when the user finishes a recording. `insertion` resolves when it is in the note or the upload has failed.
   */
  onFinish: (insertion: Promise<void>) => void
}

/** Records audio and inserts it into the note with its transcript. */
export function useVoiceNote({editor, noteId, canEdit, onInserted, onFinish}: VoiceNoteOptions) {
  const {apiFetch, user} = useAuth()
  const userId = user?.id ?? ''
  const audioOwner = noteRecordingKey(userId, noteId)
  const isSessionOver = () => !isSomebodySignedIn()
  const voice = useSmartCaptureVoice({
    apiFetch,
    captureAudio: true,
    audioOwner,
    // Nobody was asked whether to delete it if the session has ended, for example in another tab.
    mustLeaveAudio: isSessionOver,
    captureAudioGain: 1.75,
    buildSessionUpdate: buildNoteDictationSessionUpdate,
    onToolCall: (name, {text}) => {
      if (name === 'setNoteText' && typeof text === 'string') note.dictate(text)
    },
    onInterrupted: () => void note.finish(),
  })
  const dependencies = useLatestFunctions({
    apiFetch,
    stopRecording: voice.stopRecording,
    cancelRecording: voice.cancelRecording,
    recordingSeconds: () => voice.recordingSeconds,
    lastTranscript: () => voice.lastTranscript,
    async insert(block: NoteAudioBlockAttributes, isWanted: () => boolean) {
      if (await insertWhenEditable(editor, () => editor.insertAudioBlock(block), isWanted))
        await onInserted()
    },
    isDraft: () => isDraftNoteId(noteId),
    isSessionOver,
    persistTranscript: (recording: {transcript: string; durationSeconds: number} | null) =>
      void recordingTranscripts
        .set(userId, audioOwner, recording)
        .catch((error: unknown) => console.warn('A transcript could not be stored', error)),
    removeFile: (uri: string) => void files.remove(uri).catch(() => {}),
    releaseFile: (uri: string) => void files.release(uri).catch(() => {}),
    wait,
  })
  const [note] = useState(() => createVoiceNote(dependencies))
  const state = useSyncExternalStore(note.subscribe, note.get)
  const isBusy = state.isFinishing || voice.isRecording || voice.isBusy
  const canStart = !isBusy && !state.canRetry
  useEffect(() => () => void note.leave(), [note])
  const canRestore = canStart && canEdit
  useEffect(() => {
    if (!canRestore) return
    let isCurrent = true
    async function restore() {
      const found = await recoverWavRecording(files, audioOwner)
      if (!found) return
      const {durationSeconds} = found
      const transcript = await recordingTranscripts.find(userId, audioOwner, durationSeconds)
      if (isCurrent) await note.restore({...found, transcript})
      else await files.release(found.uri)
    }
    restore().catch((error: unknown) => console.warn('A recording could not be restored', error))
    return () => void (isCurrent = false)
  }, [note, userId, audioOwner, canRestore])
  return {
    ...state,
    voice,
    isBusy,
    canStart,
    start() {
      note.begin()
      voice.startRecording().catch(note.fail)
    },
    finish: () => onFinish(note.finish()),
    cancel: () => void note.cancel(),
  }
}
