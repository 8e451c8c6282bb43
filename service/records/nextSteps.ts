/**
 * Suggests next steps. The local service has no AI, so they are derived from the workspace's phases and
 * tasks.
 */
import type {RequestContext, ServiceModule, ServiceLocale} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {requireAiConsent, getWorkspaceRole} from './access'
import type {Fields} from './table'
import {listTasks} from './tasks'
import {getLocalDate, instantToLocalDate} from './time'
import {listWorkspaces} from './workspaces'

const MAX_STEPS = 3

const copy = {
  ru: {
    sample: 'Пример',
    goal: ['Записать, что уже сделано для цели', 'Легче решить, что дальше.'],
    phase: (title: string) => [
      `Выбрать три дела для этапа «${title}»`,
      'Этап идёт, и ему нужны конкретные дела.',
    ],
    late: (title: string) => [
      `Решить, что делать с «${title}»`,
      'Срок прошёл: сделать, перенести или отказаться.',
    ],
    large: (title: string) => [
      `Найти первый шаг для «${title}»`,
      'Большое дело легче начать с малого.',
    ],
    done: (title: string) => [`Проверить результат: «${title}»`, 'Недавно сделано.'],
    next: (title: string) => [
      `Подготовиться к этапу «${title}»`,
      'Он следующий, и что-то можно сделать заранее.',
    ],
  },
  en: {
    sample: 'Sample',
    goal: ['Write down how far you are with the goal', 'It makes the next choice easier.'],
    phase: (title: string) => [
      `Choose three things to do for “${title}”`,
      'The phase is under way and needs concrete tasks.',
    ],
    late: (title: string) => [
      `Decide what to do with “${title}”`,
      'It is overdue: do it, move it or drop it.',
    ],
    large: (title: string) => [
      `Find the first step of “${title}”`,
      'Something big is easier to start small.',
    ],
    done: (title: string) => [`Check the result of “${title}”`, 'It was finished recently.'],
    next: (title: string) => [
      `Get ready for “${title}”`,
      'That phase is next, and something can be done ahead.',
    ],
  },
  es: {
    sample: 'Ejemplo',
    goal: ['Anotar lo que ya se ha hecho para el objetivo', 'Así es más fácil decidir qué sigue.'],
    phase: (title: string) => [
      `Elegir tres cosas que hacer en «${title}»`,
      'La fase está en marcha y necesita tareas concretas.',
    ],
    late: (title: string) => [
      `Decidir qué hacer con «${title}»`,
      'Está atrasada: hacerla, moverla o dejarla.',
    ],
    large: (title: string) => [
      `Encontrar el primer paso de «${title}»`,
      'Lo grande se empieza mejor por lo pequeño.',
    ],
    done: (title: string) => [`Comprobar el resultado de «${title}»`, 'Se terminó hace poco.'],
    next: (title: string) => [
      `Prepararse para «${title}»`,
      'Es la siguiente fase y algo se puede adelantar.',
    ],
  },
} satisfies Record<ServiceLocale, unknown>

type Kind = Exclude<keyof typeof copy.ru, 'sample'>

const minutesFor: Readonly<Record<Kind, number>> = {
  late: 5,
  goal: 10,
  large: 15,
  done: 15,
  phase: 20,
  next: 30,
}

/** Returns the minutes that the user has, for example 15 for "I have 15 minutes". Infinity without a number. */
function parseMinutes(wishes: string) {
  const match = /(\d+)\s*(?:мин|min)/i.exec(wishes)
  return match ? Number(match[1]) : Infinity
}

/** Returns at most one step of each kind, for one workspace. */
function stepsFor(
  {locale, now, timeZone}: RequestContext,
  workspace: Fields,
  tasks: readonly Fields[],
) {
  const today = instantToLocalDate(timeZone, now())
  const projectTasks = tasks.filter(
    ({workspaceId, parentId}) => workspaceId === workspace.id && !parentId,
  )
  const open = projectTasks.filter(({status}) => status !== 'completed')
  const phases = (workspace.phases ?? []) as Fields[]
  const findPhase = (status: string) => phases.find(phase => phase.status === status)
  const subjects: Partial<Record<Kind, Fields>> = {
    late: open.find(({scheduledAt, deadline}) => {
      const date = stringOrEmpty(scheduledAt ?? deadline)
      return date !== '' && getLocalDate(timeZone, date) < today
    }),
    phase: findPhase('current'),
    large: open.find(({durationMinutes}) => Number(durationMinutes) >= 60),
    done: projectTasks.findLast(({status}) => status === 'completed'),
    next: findPhase('planned'),
    goal: workspace,
  }
  return (Object.keys(subjects) as Kind[]).flatMap(kind => {
    const subject = subjects[kind]
    if (!subject) return []
    const text = copy[locale][kind]
    const [title, reason] = typeof text === 'function' ? text(stringOrEmpty(subject.title)) : text
    return {
      id: `${stringOrEmpty(workspace.id)}:${kind}`,
      workspaceId: workspace.id,
      // Lists show only the title, so it must say that the step is a sample.
      title: `${copy[locale].sample}: ${title!.charAt(0).toLowerCase()}${title!.slice(1)}`,
      description: reason,
      reason,
      durationMinutes: minutesFor[kind],
      category: kind,
      impact: 'medium',
    }
  })
}

function suggestSteps(context: RequestContext) {
  requireAiConsent(context)
  const {db, userId, request} = context
  const {workspaceId, userContext, previousSteps} = objectOrEmpty(request.body)
  const shown = new Set(
    (Array.isArray(previousSteps) ? previousSteps : []).map(step => objectOrEmpty(step).id),
  )
  const maxMinutes = parseMinutes(stringOrEmpty(userContext))
  const tasks = listTasks(context)
  const byProject = listWorkspaces(context)
    .filter(({id}) => (workspaceId ? id === workspaceId : true))
    .filter(({id}) => getWorkspaceRole(db, stringOrEmpty(id), userId) !== 'viewer')
    .map(workspace =>
      stepsFor(context, workspace, tasks).filter(
        ({id, durationMinutes}) => !shown.has(id) && durationMinutes <= maxMinutes,
      ),
    )
  // Takes steps from the workspaces in turn, so that one of them doesn't fill the list.
  const longestList = Math.max(0, ...byProject.map(({length}) => length))
  const interleaved = Array.from({length: longestList}, (_, index) =>
    byProject.flatMap(steps => steps[index] ?? []),
  ).flat()
  return {steps: interleaved.slice(0, MAX_STEPS)}
}

export const nextSteps: ServiceModule = {
  routes: [
    {method: 'POST', path: '/ai/next-step/generate', handle: suggestSteps},
    {method: 'POST', path: '/ai/next-step/regenerate', handle: suggestSteps},
    {method: 'POST', path: '/ai/next-step/:id/regenerate', handle: suggestSteps},
  ],
}
