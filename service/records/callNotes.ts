/** Makes a note of a recorded call. What was said in it is a sample, and says so. */
import {failure} from '../failure'
import {keepMedia} from '../media'
import type {Context, Family, ServiceLocale} from '../types'
import {bodyOf, isObject, textOf} from '../wire'
import {requireAiConsent} from './access'
import {addNote} from './notes'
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

function createCallNote(context: Context) {
  requireAiConsent(context)
  const {file, title, workspaceId, saveAudio} = bodyOf(context.request.body)
  const {summary, transcript, silent, title: ownTitle} = copy[context.locale]
  if (!isObject(file) || !(file.bytes instanceof Uint8Array) || file.bytes.length === 0)
    throw failure(422, silent, 'EMPTY_TRANSCRIPTION')
  const audio = saveAudio === 'true' ? keepMedia(context, 'audio') : null
  const note = addNote(context, {
    title: textOf(title) || ownTitle,
    text: `${summary}\n\n${transcript}`,
    summary,
    transcript,
    kind: 'call',
    workspaceId: textOf(workspaceId) || null,
    ...(audio && {audioUrl: audio.url}),
  })
  return {...createViews(context).note(note), callTranscription: {}}
}

export const callNotes: Family = {
  routes: [{method: 'POST', path: '/notes/call-note', handle: createCallNote}],
}
