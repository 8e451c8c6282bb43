/** Sample answers of the assistant. The local service has no AI, so they list the account's records. */
import type {ServiceLocale, ServiceContext} from '../types'
import {stringOrEmpty} from '../payload'
import {todayOverview} from './overview'
import type {Fields} from './table'
import {listTasks} from './tasks'
import {parseClockTime, toIsoString, instantToLocalDate, instantToWallTime} from './time'
import {listWorkspaces} from './workspaces'

const MAX_LISTED = 4

const copy = {
  ru: {
    overdue: 'Просрочено',
    today: 'Задачи на сегодня',
    events: 'События сегодня',
    open: 'Открытые задачи',
    phase: (title: string) => `Сейчас идёт этап «${title}».`,
    calm: 'На сегодня ничего не запланировано, и просроченного нет.',
    nothing: 'В этом проекте пока нет открытых задач.',
    more: (count: number) => `и ещё ${count}`,
    sample:
      'Это пример ответа: локальный сервис не понимает вопрос, но показывает, что есть в ваших делах.',
  },
  en: {
    overdue: 'Overdue',
    today: 'Tasks for today',
    events: 'Events today',
    open: 'Open tasks',
    phase: (title: string) => `The current phase is “${title}”.`,
    calm: 'Nothing is planned for today, and nothing is overdue.',
    nothing: 'There are no open tasks in this project yet.',
    more: (count: number) => `and ${count} more`,
    sample:
      'This is a sample answer: the local service can’t understand the question, but here is how your work stands.',
  },
  es: {
    overdue: 'Atrasadas',
    today: 'Tareas de hoy',
    events: 'Eventos de hoy',
    open: 'Tareas abiertas',
    phase: (title: string) => `La fase en marcha es «${title}».`,
    calm: 'No hay nada planeado para hoy ni nada atrasado.',
    nothing: 'Este proyecto aún no tiene tareas abiertas.',
    more: (count: number) => `y ${count} más`,
    sample:
      'Es una respuesta de ejemplo: el servicio local no entiende la pregunta, pero muestra lo que hay en tu trabajo.',
  },
} satisfies Record<ServiceLocale, unknown>

export function createSampleAnswer(context: ServiceContext, workspaceId: string | null): string {
  const {locale, now, timeZone} = context
  const texts = copy[locale]

  const timeIn = (value: unknown) => {
    const text = stringOrEmpty(value)
    if (parseClockTime(text) !== undefined) return text
    const instant = Date.parse(text)
    return Number.isNaN(instant)
      ? ''
      : toIsoString(instantToWallTime(timeZone, instant)).slice(11, 16)
  }
  const timeOf = ({allDay, start, scheduledAt, scheduledHasTime}: Fields) =>
    scheduledHasTime ? timeIn(scheduledAt) : allDay ? '' : timeIn(start)
  const lineOf = (record: Fields) => {
    const time = timeOf(record)
    return `- ${time && `**${time}** `}${stringOrEmpty(record.title)}`
  }
  /** Sorts by time. Records without a time come last. */
  const sortByTime = (records: readonly Fields[]) =>
    records.toSorted((left, right) =>
      (timeOf(left) || '99:99').localeCompare(timeOf(right) || '99:99'),
    )
  const section = (heading: string, records: readonly Fields[]) => {
    if (records.length === 0) return []
    const rest = records.length - MAX_LISTED
    return [
      `### ${heading}: ${records.length}`,
      ...records.slice(0, MAX_LISTED).map(lineOf),
      ...(rest > 0 ? [`- ${texts.more(rest)}`] : []),
    ]
  }

  const isInScope = (record: Fields) =>
    !record.parentId && (workspaceId === null || record.workspaceId === workspaceId)
  const {tasks, events} = todayOverview(context, instantToLocalDate(timeZone, now()))
  const overdue = tasks.overdue.filter(isInScope)
  const overdueIds = new Set(overdue.map(({id}) => id))
  const dueToday = sortByTime(
    tasks.dueToday.filter(task => isInScope(task) && !overdueIds.has(task.id)),
  )
  const lines = [
    ...section(texts.overdue, overdue),
    ...section(texts.today, dueToday),
    ...section(texts.events, sortByTime(events.eventToday.filter(isInScope))),
  ]

  if (workspaceId !== null) {
    const project = listWorkspaces(context).find(({id}) => id === workspaceId)
    const phases = (project?.phases ?? []) as Fields[]
    const current = phases.find(({status}) => status === 'current')
    if (current) lines.unshift(texts.phase(stringOrEmpty(current.title)))
    const others = listTasks(context).filter(
      task =>
        isInScope(task) &&
        task.status !== 'completed' &&
        ![...overdue, ...dueToday].some(({id}) => id === task.id),
    )
    lines.push(...section(texts.open, others))
    if (!current && lines.length === 0) lines.push(texts.nothing)
  } else if (lines.length === 0) lines.push(texts.calm)
  return [...lines, texts.sample].join('\n')
}

/** Time before the first words of an answer. */
export const ANSWER_DELAY_MS = 600
/** Slightly faster than users read. */
export const CHARACTERS_PER_SECOND = 110
