/**
 * Creates a note from a recorded call. The local service can't recognize speech, so the transcript is a
 * sample.
 */
import {serviceError} from '../serviceError'
import {storeMedia} from '../media'
import type {RequestContext, ServiceModule, ServiceLocale} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {requireAiConsent} from './access'
import {addNote, createDocumentFromText} from './notes'
import {createRecordSerializers} from './recordSerializers'

const copy = {
  ru: {
    title: 'Запись встречи',
    summary: 'Пример summary: локальный сервис не умеет распознавать речь.',
    transcript: 'Пример расшифровки: локальный сервис не умеет распознавать речь.',
    silent: 'В записи нет речи',
  },
  en: {
    title: 'Meeting recording',
    summary: 'A sample summary: the local service can’t recognize speech.',
    transcript: 'A sample transcript: the local service can’t recognize speech.',
    silent: 'There is no speech in the recording',
  },
  es: {
    title: 'Grabación de la reunión',
    summary: 'Resumen de ejemplo: el servicio local no reconoce la voz.',
    transcript: 'Transcripción de ejemplo: el servicio local no reconoce la voz.',
    silent: 'No hay voz en la grabación',
  },
} satisfies Record<ServiceLocale, unknown>

/** Puts the audio, if it was saved, before the transcript. The app shows the summary between them. */
const contentOf = (transcript: string, audio: ReturnType<typeof storeMedia> | null) => {
  const {content, ...root} = createDocumentFromText(transcript)
  if (!audio) return {...root, content}
  const {id, url: audioUrl, duration} = audio
  const attrs = {id, audioUrl, duration: duration ?? 0, transcriptStatus: 'ready', status: 'ready'}
  return {...root, content: [{type: 'audioBlock', attrs}, ...content]}
}

function createCallNote(context: RequestContext) {
  requireAiConsent(context)
  const {file, title, workspaceId, saveAudio} = objectOrEmpty(context.request.body)
  const {summary, transcript, silent, title: ownTitle} = copy[context.locale]
  if (!isObject(file) || !(file.bytes instanceof Uint8Array) || file.bytes.length === 0)
    throw serviceError(422, silent, 'EMPTY_TRANSCRIPTION')
  const audio = saveAudio === 'true' ? storeMedia(context, 'audio') : null
  const note = addNote(context, {
    title: stringOrEmpty(title) || ownTitle,
    text: transcript,
    content: contentOf(transcript, audio),
    summary,
    transcript,
    kind: 'call',
    workspaceId: stringOrEmpty(workspaceId) || null,
    ...(audio && {audioUrl: audio.url}),
  })
  const seconds = audio?.duration ?? undefined
  return {
    ...createRecordSerializers(context).note(note),
    callTranscription: {sourceDurationSeconds: seconds, processedDurationSeconds: seconds},
  }
}

export const callNotes: ServiceModule = {
  routes: [{method: 'POST', path: '/notes/call-note', takesFile: true, handle: createCallNote}],
}
