/** Makes a note of a recorded call. What was said in it is a sample, and says so. */
import {failure} from '../failure'
import {keepMedia} from '../media'
import type {Context, Family, ServiceLocale} from '../types'
import {bodyOf, isObject, textOf} from '../wire'
import {requireAiConsent} from './access'
import {addNote, documentOf} from './notes'
import {createViews} from './views'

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

/** The sound, where it was to be kept, and below it what was said. The app shows the summary in between. */
const contentOf = (transcript: string, audio: ReturnType<typeof keepMedia> | null) => {
  const {content, ...root} = documentOf(transcript)
  if (!audio) return {...root, content}
  const {id, url: audioUrl, duration} = audio
  const attrs = {id, audioUrl, duration: duration ?? 0, transcriptStatus: 'ready', status: 'ready'}
  return {...root, content: [{type: 'audioBlock', attrs}, ...content]}
}

function createCallNote(context: Context) {
  requireAiConsent(context)
  const {file, title, workspaceId, saveAudio} = bodyOf(context.request.body)
  const {summary, transcript, silent, title: ownTitle} = copy[context.locale]
  if (!isObject(file) || !(file.bytes instanceof Uint8Array) || file.bytes.length === 0)
    throw failure(422, silent, 'EMPTY_TRANSCRIPTION')
  const audio = saveAudio === 'true' ? keepMedia(context, 'audio') : null
  const note = addNote(context, {
    title: textOf(title) || ownTitle,
    text: transcript,
    content: contentOf(transcript, audio),
    summary,
    transcript,
    kind: 'call',
    workspaceId: textOf(workspaceId) || null,
    ...(audio && {audioUrl: audio.url}),
  })
  const seconds = audio?.duration ?? undefined
  return {
    ...createViews(context).note(note),
    callTranscription: {sourceDurationSeconds: seconds, processedDurationSeconds: seconds},
  }
}

export const callNotes: Family = {
  routes: [{method: 'POST', path: '/notes/call-note', takesFile: true, handle: createCallNote}],
}
