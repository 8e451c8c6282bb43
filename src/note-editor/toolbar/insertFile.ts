import {getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {miscCopy} from '@/i18n/miscCopy'
import type {PickedFile} from '@/platform/types'
import type {NoteAudioBlockAttributes} from '../kit/messages'
import {
  isVideoWithoutAudioError,
  NOTE_VIDEO_MAX_BYTES,
  resolveNoteVideoUploadTimeoutMs,
  transcribeExistingNoteVideo,
  uploadNoteMedia,
  uploadNoteVideo,
} from '../media/uploads'
import {createMediaBlock, normalizeUploadedAudioDuration, withTimeout} from './blocks'

interface InsertOptions {
  apiFetch: ApiFetch
  /** Called with a text for the user when a new step starts. */
  onStep: (text: string) => void
  /** Inserts the block. Resolves when it is in the note. */
  insert: (block: NoteAudioBlockAttributes) => Promise<unknown>
}

/** Uploads an audio file and inserts it into the note. Rejects with a message for the user. */
export async function insertAudioFile(
  {uri, name, size}: PickedFile,
  {apiFetch, onStep, insert}: InsertOptions,
): Promise<void> {
  const {fileReadFailed, processingAudio, fileTimeout, noFileUrl} = miscCopy.blocks
  if (!uri) throw new UserFacingError(fileReadFailed)
  onStep(processingAudio)
  const upload = uploadNoteMedia(apiFetch, uri, name)
  const {id, url, duration, transcript} = await withTimeout(
    upload,
    resolveNoteVideoUploadTimeoutMs(size),
    fileTimeout,
  )
  if (url === '') throw new UserFacingError(noFileUrl)
  const seconds = normalizeUploadedAudioDuration(duration, 1)
  await insert(createMediaBlock({id, prefix: 'note-media', url, duration: seconds, transcript}))
}

/**
 * Uploads, transcribes and inserts a video. If only the transcription fails, the video is inserted and a message for
 * the user is returned.
 */
export async function insertVideoFile(
  {uri, name, size}: PickedFile,
  {apiFetch, onStep, insert}: InsertOptions,
): Promise<string | null> {
  const texts = miscCopy.blocks
  if (!uri) throw new UserFacingError(texts.fileReadFailed)
  if (size !== undefined && size > NOTE_VIDEO_MAX_BYTES)
    throw new UserFacingError(texts.videoTooLarge)
  onStep(texts.uploadingVideo)
  const video = await uploadNoteVideo({apiFetch, uri, filename: name, sizeBytes: size})
  let transcript = ''
  let warning: string | null = null
  if (video.id) {
    onStep(texts.transcribingVideo)
    try {
      const stored = {apiFetch, id: video.id, url: video.videoUrl}
      transcript = (await transcribeExistingNoteVideo(stored)).transcript
    } catch (error) {
      console.warn('A video could not be transcribed', error)
      warning = isVideoWithoutAudioError(error)
        ? texts.videoWithoutAudio
        : getUserFacingMessage(error, texts.videoFailed)
    }
  }
  await insert(
    createMediaBlock({
      id: video.id,
      prefix: 'note-video',
      url: video.videoUrl,
      duration: normalizeUploadedAudioDuration(video.duration, 1),
      transcript,
    }),
  )
  return warning
}
