/** Tool calls of the speech model. It can't recognize words, so the contents are samples. */
import {addDays} from '../records/time'
import type {ServiceLocale} from '../types'

export interface ModelCall {
  name: string
  arguments: Record<string, unknown>
  /** The app identifies a draft by the call that created it. */
  callId?: string
}

const copy = {
  ru: {
    transcript: 'Это пример: на этом компьютере голос слышно, но слова не распознаются.',
    task: 'Пример задачи из речи',
    event: 'Пример события из речи',
    note: 'Пример заметки из речи',
  },
  en: {
    transcript: 'This is a sample: this computer hears a voice, but doesn’t understand the words.',
    task: 'Sample of a spoken task',
    event: 'Sample of a spoken event',
    note: 'Sample of a spoken note',
  },
  es: {
    transcript: 'Esto es una muestra: este equipo oye la voz, pero no entiende las palabras.',
    task: 'Muestra de una tarea dictada',
    event: 'Muestra de un evento dictado',
    note: 'Muestra de una nota dictada',
  },
}

export const getSampleTranscript = (locale: ServiceLocale) => copy[locale].transcript

interface SampleOptions {
  locale: ServiceLocale
  /** The names of the tools that the app offers. */
  tools: readonly string[]
  /** The user's date, from the app's instructions. */
  today: string
  /** The number of earlier answers. */
  round: number
}

/** Returns calls for the offered tools. With several kinds of drafts, each answer creates the next kind. */
export function createSampleCalls({locale, tools, today, round}: SampleOptions): ModelCall[] {
  const {transcript, task, event, note} = copy[locale]
  const tomorrow = addDays(today, 1)
  const taskFields = {
    title: task,
    scheduledAt: `${tomorrow}T10:00:00.000`,
    scheduledHasTime: true,
  }
  const eventFields = {title: event, date: tomorrow, start: '15:00', end: '16:00', type: 'event'}
  const drafts: ModelCall[] = [
    {name: 'createTask', arguments: {...taskFields, description: transcript}},
    {name: 'createEvent', arguments: {...eventFields, description: transcript}},
    {name: 'createNote', arguments: {title: note, text: transcript}},
  ]
  const forms: ModelCall[] = [
    {name: 'setTaskFields', arguments: taskFields},
    {name: 'setEventFields', arguments: {...eventFields, description: transcript}},
    ...['setNoteText', 'setWorkspacePrompt', 'setAssistantPrompt', 'setHitlResponse'].map(name => ({
      name,
      arguments: {text: transcript},
    })),
  ]
  const isOffered = ({name}: ModelCall) => tools.includes(name)
  const kinds = drafts.filter(isOffered)
  const draft = kinds[round % kinds.length]
  return draft ? [draft] : forms.filter(isOffered)
}
