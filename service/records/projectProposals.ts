/**
 * Proposes a workspace from a sentence. The local service has no AI, so simple rules ask for the available
 * time and create sample phases, tasks, an event and a note.
 */
import type {RequestContext, ServiceModule, ServiceLocale, ServiceContext} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {requireAiConsent} from './access'
import {addEvent} from './events'
import {addNote} from './notes'
import {localizedError} from './localizedErrors'
import type {Fields} from './table'
import {addTask} from './tasks'
import {addDays, instantToLocalDate} from './time'
import {createRecordSerializers} from './recordSerializers'
import {addWorkspace} from './workspaces'

const copy = {
  ru: {
    notAProject: 'Похоже на вопрос, а не на проект. Напишите, чего хотите добиться.',
    horizon: 'Сколько времени у вас есть?',
    horizonWhy: 'От этого зависят сроки этапов.',
    horizons: ['Две недели', 'Месяц', 'Три месяца'],
    first: 'С чего хотите начать?',
    firstPlaceholder: 'Например: собрать всё необходимое',
    sample: 'Пример плана',
    reason: 'Локальный сервис работает без ИИ и составляет план по простым правилам.',
    phases: [
      ['Подготовка', 'Понятно, что нужно и сколько это займёт'],
      ['Основная работа', 'Главное сделано'],
      ['Завершение', 'Результат проверен, хвостов не осталось'],
    ],
    tasks: [
      'Записать, каким должен быть результат',
      'Составить список нужного',
      'Выбрать первый шаг',
    ],
    event: 'Проверить, как идут дела',
    note: 'Мысли о проекте',
  },
  en: {
    notAProject: 'That looks like a question, not a project. Say what you want to achieve.',
    horizon: 'How much time do you have?',
    horizonWhy: 'The dates of the phases depend on it.',
    horizons: ['Two weeks', 'A month', 'Three months'],
    first: 'Where would you like to start?',
    firstPlaceholder: 'For example: buy the materials',
    sample: 'Sample plan',
    reason: 'The local service has no AI and follows a few simple rules.',
    phases: [
      ['Preparation', 'It is clear what you need and how long it will take'],
      ['Main work', 'The main part is done'],
      ['Completion', 'The result is checked, and there are no loose ends'],
    ],
    tasks: ['Write down what the result should be', 'List what is needed', 'Choose the first step'],
    event: 'Check how it’s going',
    note: 'Thoughts on the project',
  },
  es: {
    notAProject: 'Parece una pregunta, no un proyecto. Escribe qué quieres lograr.',
    horizon: '¿Cuánto tiempo tienes?',
    horizonWhy: 'De eso dependen las fechas de las fases.',
    horizons: ['Dos semanas', 'Un mes', 'Tres meses'],
    first: '¿Por dónde quieres empezar?',
    firstPlaceholder: 'Por ejemplo: reunir lo necesario',
    sample: 'Plan de muestra',
    reason: 'El servicio local no tiene IA y planifica con reglas sencillas.',
    phases: [
      ['Preparación', 'Está claro qué hace falta y cuánto se tarda'],
      ['Trabajo principal', 'Lo principal está hecho'],
      ['Cierre', 'El resultado está revisado y no queda nada pendiente'],
    ],
    tasks: [
      'Anotar cómo debe ser el resultado',
      'Hacer una lista de lo necesario',
      'Elegir el primer paso',
    ],
    event: 'Ver cómo va todo',
    note: 'Ideas sobre el proyecto',
  },
} satisfies Record<ServiceLocale, unknown>

const HORIZON_DAYS = [14, 30, 90]
const MAX_NAME_LENGTH = 32
/** Phrases such as "I want to", which are left out of the name. */
const INTENT_PREFIX =
  /^(я\s+)?(хочу|хотим|нужно|надо|планирую|мы\s+хотим)\s+|^(i|we)\s+(want|need|would like|plan)\s+to\s+|^(quiero|queremos|necesito|necesitamos)\s+/i

/** Shortens the sentence to its first clause, and that to whole words without a dangling preposition. */
function shortenToName(text: string) {
  const [clause = ''] = text
    .trim()
    .replace(INTENT_PREFIX, '')
    .split(/[.!?,;:\n]|\s[-–—]\s/)
  const name = clause.trim() || text
  const short =
    name.length > MAX_NAME_LENGTH
      ? name
          .slice(0, MAX_NAME_LENGTH + 1)
          .replace(/(\s+\S{1,3})*\s+\S*$/, '')
          .slice(0, MAX_NAME_LENGTH)
      : name
  return short.charAt(0).toUpperCase() + short.slice(1)
}

const questionsIn = ({locale}: ServiceContext) => {
  const {horizon, horizonWhy, horizons, first, firstPlaceholder} = copy[locale]
  return [
    {
      id: 'horizon',
      type: 'single_select',
      question: horizon,
      why_needed: horizonWhy,
      options: horizons,
      required: true,
    },
    {id: 'first', type: 'short_text', question: first, placeholder: firstPlaceholder},
  ]
}

function proposalFor(context: ServiceContext, text: string, answers: Fields[]) {
  const texts = copy[context.locale]
  const answerTo = (id: string) =>
    stringOrEmpty(answers.find(({questionId}) => questionId === id)?.answer).trim()
  const days = HORIZON_DAYS[texts.horizons.indexOf(answerTo('horizon'))] ?? HORIZON_DAYS[1]!
  const today = instantToLocalDate(context.timeZone, context.now())
  const first = answerTo('first')
  return {
    name: shortenToName(text),
    goal: text,
    icon: 'Folder',
    type: 'Personal',
    visibility: 'Private',
    phases: texts.phases.map(([title, result], index) => ({
      id: `ph-${index}`,
      title,
      result,
      dateType: 'day',
      datePhase: Math.round(days / texts.phases.length),
      plannedEnd: addDays(today, Math.round((days * (index + 1)) / texts.phases.length)),
      status: index === 0 ? 'current' : 'planned',
    })),
    initialTasks: [...(first ? [first] : []), ...texts.tasks].map((title, index) => ({
      id: `task-${index}`,
      title,
      status: 'today',
      priority: index === 0 ? 'high' : 'none',
    })),
    calendarEvents: [
      {
        id: 'event-0',
        title: texts.event,
        date: addDays(today, 7),
        start: '10:00',
        end: '10:30',
        type: 'event',
      },
    ],
    notes: [{id: 'note-0', title: texts.note, text: `${text}\n\n${texts.reason}`}],
    productivityStrategy: {name: texts.sample, reason: texts.reason, rules: []},
  }
}

function propose(context: RequestContext) {
  requireAiConsent(context)
  const {userText, answers} = objectOrEmpty(context.request.body)
  const text = stringOrEmpty(userText).trim()
  if (!text || text.endsWith('?')) {
    return {status: 'not_workspace_request', redirectMessage: copy[context.locale].notAProject}
  }
  if (!Array.isArray(answers)) {
    return {status: 'needs_clarification', questions: questionsIn(context)}
  }
  const workspaceDraft = proposalFor(context, text, answers.filter(isObject))
  return {status: 'ready_for_preview', workspaceDraft}
}

/** Per list of a proposal. Saving more would block the service. */
const MAX_ITEMS = 200

const itemsOf = (context: ServiceContext, value: unknown) => {
  if (!Array.isArray(value)) return []
  if (value.length > MAX_ITEMS) throw localizedError(context, 413, 'tooLarge')
  return value.filter(isObject)
}

/** Creates the workspace with all its records in one transaction. */
function confirm(context: RequestContext) {
  requireAiConsent(context)
  const {workspaceDraft} = objectOrEmpty(context.request.body)
  if (!isObject(workspaceDraft)) throw localizedError(context, 400, 'invalid', 'workspaceDraft')
  const {initialTasks, calendarEvents, notes, ...project} = workspaceDraft
  const workspace = addWorkspace(context, project)
  const serializers = createRecordSerializers(context)
  // The proposal's own IDs only distinguish its items.
  const inProject = ({id: _id, workspace: _workspace, ...fields}: Fields) => ({
    ...fields,
    workspaceId: workspace.id,
  })
  return {
    workspace: serializers.workspace(workspace),
    initialTasks: itemsOf(context, initialTasks).map(task =>
      serializers.task(addTask(context, inProject(task))),
    ),
    calendarEvents: itemsOf(context, calendarEvents).map(event =>
      serializers.event(addEvent(context, inProject(event))),
    ),
    notes: itemsOf(context, notes).map(note => serializers.note(addNote(context, inProject(note)))),
  }
}

export const projectProposals: ServiceModule = {
  routes: [
    {method: 'POST', path: '/ai/workspaces/create', handle: propose},
    {method: 'POST', path: '/ai/workspaces/create/confirm', handle: confirm},
  ],
}
