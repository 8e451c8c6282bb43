/** Project assessments. The local service has no AI, so simple rules judge the phases and tasks. */
import type {RequestContext, ServiceModule, ServiceLocale, ServiceContext} from '../types'
import {stringOrEmpty} from '../payload'
import {requireReadableRecord, requireAiConsent} from './access'
import {getCurrentCursor} from './changes'
import type {Fields} from './table'
import {listTasks} from './tasks'
import {DAY, toIsoString, instantToLocalDate} from './time'
import {createRecordSerializers} from './recordSerializers'
import {listWorkspaces} from './workspaces'

const PERIOD_MS = 14 * DAY
const MAX_LISTED = 3
/** With this many overdue tasks, a workspace is "stuck". */
const MANY_OVERDUE = 3
/** Sorts after every date. */
const NO_DATE = '9999'

type Status = 'blocked' | 'stuck' | 'slow' | 'on_track'

const copy = {
  ru: {
    headlines: {
      blocked: 'Этап не закончен в срок, и дела по нему просрочены',
      stuck: 'Просроченное копится быстрее, чем разбирается',
      slow: 'Проект движется, но медленнее, чем хотелось бы',
      on_track: 'Всё идёт по плану',
    },
    explanation: (open: number, overdue: number, done: number) =>
      `Открытых задач: ${open}, просрочено: ${overdue}, сделано за две недели: ${done}. Это пример: локальный сервис судит по срокам и этапам, без ИИ.`,
    phaseLate: 'Этап должен был закончиться раньше',
    phaseNote: (left: number) => `Открытых задач в проекте: ${left}`,
    overdueReason: 'Срок уже прошёл',
    finish: (title: string) => `Закончить «${title}» или перенести срок`,
    finishReason: 'Просроченное мешает видеть, что на самом деле важно',
    begin: (title: string) => `Взяться за «${title}»`,
    beginReason: 'Это ближайшая задача проекта',
    plan: 'Добавить ближайшие задачи',
    planReason: 'Без них непонятно, каким будет следующий шаг',
    resultReason: 'Результат текущего этапа',
    done: (title: string) => `Сделано: ${title}`,
    summary: (assessed: number, names: string) =>
      names
        ? `Проектов с разбором: ${assessed}. Внимания ждут: ${names}. Это пример сводки без ИИ.`
        : `Проектов с разбором: ${assessed}. Всё идёт по плану. Это пример сводки без ИИ.`,
  },
  en: {
    headlines: {
      blocked: 'The phase wasn’t finished in time, and its tasks are overdue',
      stuck: 'Overdue tasks pile up faster than they get done',
      slow: 'The project is moving, but more slowly than it could',
      on_track: 'Everything is going to plan',
    },
    explanation: (open: number, overdue: number, done: number) =>
      `Open tasks: ${open}, overdue: ${overdue}, done in two weeks: ${done}. This is a sample: the local service judges by dates and phases, without AI.`,
    phaseLate: 'The phase should have ended earlier',
    phaseNote: (left: number) => `Open tasks in the project: ${left}`,
    overdueReason: 'Its date has passed',
    finish: (title: string) => `Finish “${title}” or move its date`,
    finishReason: 'Overdue tasks hide what really matters',
    begin: (title: string) => `Start with “${title}”`,
    beginReason: 'It is the project’s next task',
    plan: 'Add the next few tasks',
    planReason: 'Without them nobody knows what the next step is',
    resultReason: 'The result of the current phase',
    done: (title: string) => `Done: ${title}`,
    summary: (assessed: number, names: string) =>
      names
        ? `Projects reviewed: ${assessed}. These need attention: ${names}. This is a sample, made without AI.`
        : `Projects reviewed: ${assessed}. Everything is going to plan. This is a sample, made without AI.`,
  },
  es: {
    headlines: {
      blocked: 'La fase no terminó a tiempo y sus tareas están atrasadas',
      stuck: 'Lo atrasado se acumula más rápido de lo que se hace',
      slow: 'El proyecto avanza, pero más despacio de lo que podría',
      on_track: 'Todo va según el plan',
    },
    explanation: (open: number, overdue: number, done: number) =>
      `Tareas abiertas: ${open}, atrasadas: ${overdue}, hechas en dos semanas: ${done}. Es un ejemplo: el servicio local juzga por fechas y fases, sin IA.`,
    phaseLate: 'La fase debería haber terminado antes',
    phaseNote: (left: number) => `Tareas abiertas en el proyecto: ${left}`,
    overdueReason: 'Su fecha ya pasó',
    finish: (title: string) => `Terminar «${title}» o mover su fecha`,
    finishReason: 'Lo atrasado no deja ver lo que de verdad importa',
    begin: (title: string) => `Empezar con «${title}»`,
    beginReason: 'Es la próxima tarea del proyecto',
    plan: 'Añadir las próximas tareas',
    planReason: 'Sin ellas no se sabe cuál es el siguiente paso',
    resultReason: 'El resultado de la fase en marcha',
    done: (title: string) => `Hecho: ${title}`,
    summary: (assessed: number, names: string) =>
      names
        ? `Proyectos revisados: ${assessed}. Necesitan atención: ${names}. Es un ejemplo, hecho sin IA.`
        : `Proyectos revisados: ${assessed}. Todo va según el plan. Es un ejemplo, hecho sin IA.`,
  },
} satisfies Record<ServiceLocale, unknown>

const dateOf = ({scheduledAt, deadline}: Fields) => stringOrEmpty(scheduledAt ?? deadline)

/** Returns null if the workspace has no tasks and phases. */
function assess(context: ServiceContext, workspace: Fields): Fields | null {
  const {locale, now, timeZone} = context
  const texts = copy[locale]
  const today = instantToLocalDate(timeZone, now())
  const tasks = listTasks(context).filter(
    ({workspaceId, parentId}) => workspaceId === workspace.id && !parentId,
  )
  const phases = (workspace.phases ?? []) as Fields[]
  if (tasks.length === 0 && phases.length === 0) return null

  const open = tasks
    .filter(({status}) => status !== 'completed')
    .toSorted((left, right) => (dateOf(left) || NO_DATE).localeCompare(dateOf(right) || NO_DATE))
  const isOverdue = (task: Fields) =>
    dateOf(task) !== '' && instantToLocalDate(timeZone, Date.parse(dateOf(task))) < today
  const overdue = open.filter(isOverdue)
  const done = tasks.filter(
    ({completedAt}) => stringOrEmpty(completedAt) > toIsoString(now() - PERIOD_MS),
  )

  const position = phases.findIndex(({status}) => status === 'current')
  const phase = phases[position]
  const isPhaseLate = phase !== undefined && (stringOrEmpty(phase.plannedEnd) || NO_DATE) < today
  const status: Status =
    isPhaseLate && overdue.length > 0
      ? 'blocked'
      : overdue.length >= MANY_OVERDUE
        ? 'stuck'
        : isPhaseLate || overdue.length > 0 || done.length === 0
          ? 'slow'
          : 'on_track'

  const next = open.find(task => !isOverdue(task))
  return {
    status,
    headline: texts.headlines[status],
    explanation: texts.explanation(open.length, overdue.length, done.length),
    currentPhase: phase
      ? {
          id: phase.id,
          title: phase.title,
          position: position + 1,
          total: phases.length,
          progress: Math.round((done.length / Math.max(1, done.length + open.length)) * 100),
          note: isPhaseLate ? texts.phaseLate : texts.phaseNote(open.length),
        }
      : null,
    risks: overdue
      .slice(0, MAX_LISTED)
      .map(({title}) => ({risk: title, reason: texts.overdueReason})),
    recommendations: [
      ...overdue.slice(0, 1).map(({title}) => ({
        action: texts.finish(stringOrEmpty(title)),
        reason: texts.finishReason,
      })),
      next
        ? {action: texts.begin(stringOrEmpty(next.title)), reason: texts.beginReason}
        : {action: texts.plan, reason: texts.planReason},
    ],
    outcomeChecks: stringOrEmpty(phase?.result)
      ? [{text: phase!.result, completed: false, reason: texts.resultReason}]
      : [],
    periodFacts: done
      .slice(0, MAX_LISTED)
      .map(({title}) => ({text: texts.done(stringOrEmpty(title))})),
  }
}

/** Returns the stored assessment. Its texts are in one language, so for other locales it is created again. */
function storedAssessment(context: ServiceContext, workspace: Fields) {
  const row = context.db
    .prepare('SELECT assessment FROM pm_assessments WHERE workspaceId = ?')
    .get(stringOrEmpty(workspace.id))
  if (!row) return null
  const {locale = context.locale, ...assessment} = JSON.parse(row.assessment as string) as Fields
  return locale === context.locale ? assessment : assess(context, workspace)
}

function createAssessment(context: ServiceContext, workspace: Fields) {
  const assessment = assess(context, workspace)
  if (assessment) {
    context.db
      .prepare('INSERT OR REPLACE INTO pm_assessments (workspaceId, assessment) VALUES (?, ?)')
      .run(stringOrEmpty(workspace.id), JSON.stringify({...assessment, locale: context.locale}))
  }
  return {assessment, emptyState: assessment ? null : 'not_enough_activity'}
}

const requireProject = (context: RequestContext) => {
  requireAiConsent(context)
  return createRecordSerializers(context).workspace(
    requireReadableRecord(context, 'workspace', context.params.id!),
  )
}

/** Workspaces with Auto PM are assessed automatically. */
const listAssessedProjects = (context: ServiceContext) =>
  listWorkspaces(context).map(workspace => ({
    workspace,
    assessment:
      storedAssessment(context, workspace) ??
      (workspace.autoMode ? createAssessment(context, workspace).assessment : null),
  }))

function storedSummary(context: ServiceContext) {
  const {db, userId} = context
  const row = db.prepare('SELECT * FROM pm_summaries WHERE userId = ?').get(userId)
  if (!row) return null
  const {id, text, createdAt, cursor} = row
  return {id, text, createdAt, isStale: cursor !== getCurrentCursor(context, userId)}
}

function summarize(context: RequestContext) {
  requireAiConsent(context)
  const {db, userId, newId, now, locale} = context
  const assessed = listWorkspaces(context)
    .map(workspace => ({
      workspace,
      assessment:
        storedAssessment(context, workspace) ?? createAssessment(context, workspace).assessment,
    }))
    .filter(({assessment}) => assessment)
  if (assessed.length === 0) return {summary: null, emptyState: 'no_assessments'}
  const names = assessed
    .filter(({assessment}) => assessment!.status !== 'on_track')
    .map(({workspace}) => stringOrEmpty(workspace.name))
    .join(', ')
  db.prepare(
    'INSERT OR REPLACE INTO pm_summaries (userId, id, text, createdAt, cursor) VALUES (?, ?, ?, ?, ?)',
  ).run(
    userId,
    newId(),
    copy[locale].summary(assessed.length, names),
    toIsoString(now()),
    getCurrentCursor(context, userId),
  )
  return {summary: storedSummary(context), emptyState: null}
}

export const projectManager: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS pm_assessments (
      workspaceId TEXT PRIMARY KEY, assessment TEXT NOT NULL
    ) WITHOUT ROWID;
    CREATE TABLE IF NOT EXISTS pm_summaries (
      userId TEXT PRIMARY KEY REFERENCES users (id) ON DELETE CASCADE,
      id TEXT NOT NULL, text TEXT NOT NULL, createdAt TEXT NOT NULL, cursor TEXT NOT NULL
    ) WITHOUT ROWID;
  `,
  routes: [
    {
      method: 'GET',
      path: '/workspaces/:id/pm/state',
      handle(context) {
        const workspace = requireProject(context)
        const assessment = storedAssessment(context, workspace)
        if (assessment || !workspace.autoMode) return {assessment, emptyState: null}
        return createAssessment(context, workspace)
      },
    },
    {
      method: 'POST',
      path: '/workspaces/:id/pm/assessment',
      handle: context => createAssessment(context, requireProject(context)),
    },
    {
      method: 'GET',
      path: '/pm/portfolio/state',
      handle(context) {
        requireAiConsent(context)
        return {
          projects: listAssessedProjects(context).map(({workspace, assessment}) => ({
            workspaceId: workspace.id,
            assessment,
          })),
          summary: storedSummary(context),
          emptyState: null,
        }
      },
    },
    {method: 'POST', path: '/pm/portfolio/summary', handle: summarize},
  ],
}
