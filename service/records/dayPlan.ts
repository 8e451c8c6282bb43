/**
 * The day plan: proposed by simple rules, since the local service has no AI, and stored when the user applies
 * it.
 */
import type {RequestContext, ServiceModule, ServiceLocale, ServiceContext} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {hasPermission, requireAiConsent} from './access'
import {getCurrentCursor} from './changes'
import {parseRequestedDate, todayOverview} from './overview'
import {localizedError} from './localizedErrors'
import {type Fields, findRecord} from './table'
import {changeTask, listTasks} from './tasks'
import {addLocalDays, isLocalDate, toIsoString, instantToLocalDate, MINUTE} from './time'

const DEFAULT_MINUTES = 30
const MAX_UNDATED_TASKS = 2

/** For each planning mode, how many tasks a day plan has (`all`), and how many of them are primary (`first`). */
const modes: Readonly<Record<string, {first: number; all: number}>> = {
  balanced: {first: 3, all: 6},
  focus: {first: 1, all: 3},
  catch_up: {first: 4, all: 10},
  light_day: {first: 2, all: 3},
}

const copy = {
  ru: {
    headline: {
      balanced: 'Пример: сначала важное, остальное спокойно',
      focus: 'Пример: одно большое дело за день',
      catch_up: 'Пример: разобрать накопившееся',
      light_day: 'Пример: только то, что не ждёт',
    },
    sample: 'Это пример: локальный сервис составляет план без ИИ, по срокам и приоритетам.',
    overdue: 'Просрочено',
    urgent: 'Важно сегодня',
    focus: 'Из выбранного проекта',
    today: 'Запланировано на сегодня',
    undated: 'Нет даты: решите, когда это сделать',
  },
  en: {
    headline: {
      balanced: 'Sample: first things first, the rest at an easy pace',
      focus: 'Sample: one big thing for the day',
      catch_up: 'Sample: clear what has piled up',
      light_day: 'Sample: only what can’t wait',
    },
    sample: 'This is a sample: the local service plans by dates and priorities, without AI.',
    overdue: 'Overdue',
    urgent: 'Matters today',
    focus: 'From the chosen project',
    today: 'Planned for today',
    undated: 'No date yet: decide when to do it',
  },
  es: {
    headline: {
      balanced: 'Ejemplo: primero lo importante, el resto con calma',
      focus: 'Ejemplo: una sola cosa grande para hoy',
      catch_up: 'Ejemplo: despejar lo acumulado',
      light_day: 'Ejemplo: solo lo que no puede esperar',
    },
    sample: 'Es un ejemplo: el servicio local planifica por fechas y prioridades, sin IA.',
    overdue: 'Atrasada',
    urgent: 'Importa hoy',
    focus: 'Del proyecto elegido',
    today: 'Planeada para hoy',
    undated: 'Sin fecha: decide cuándo hacerla',
  },
} satisfies Record<ServiceLocale, unknown>

type Reason = 'overdue' | 'urgent' | 'focus' | 'today' | 'undated'

interface Candidate {
  task: Fields
  reason: Reason
}

const dateOf = ({scheduledAt, deadline}: Fields) => stringOrEmpty(scheduledAt ?? deadline)
const isUrgent = ({priority}: Fields) => priority === 'urgent' || priority === 'high'

/** Returns the open tasks of the day, the most urgent first. */
function tasksOfDay({overdue, dueToday}: Record<string, Fields[]>, mode: string, focus: string) {
  const overdueIds = new Set(overdue!.map(({id}) => id))
  const reasonOf = (task: Fields): Reason => {
    if (focus && task.workspaceId === focus) return 'focus'
    if (mode === 'catch_up' && overdueIds.has(task.id)) return 'overdue'
    if (isUrgent(task)) return 'urgent'
    return overdueIds.has(task.id) ? 'overdue' : 'today'
  }
  const order: Reason[] = ['focus', 'urgent', 'overdue', 'today']
  if (mode === 'catch_up')
    order.sort((left, right) => +(right === 'overdue') - +(left === 'overdue'))
  return [...new Map([...overdue!, ...dueToday!].map(task => [task.id, task])).values()]
    .filter(({parentId}) => !parentId)
    .map((task): Candidate => ({task, reason: reasonOf(task)}))
    .toSorted((left, right) => order.indexOf(left.reason) - order.indexOf(right.reason))
}

function proposePlan(context: RequestContext) {
  const {db, locale, now, timeZone, userId} = context
  const body = objectOrEmpty(context.request.body)
  const day = stringOrEmpty(body.date)
  if (!isLocalDate(day)) throw localizedError(context, 400, 'invalid', 'date')
  const mode = Object.hasOwn(modes, stringOrEmpty(body.mode))
    ? (body.mode as keyof typeof copy.ru.headline)
    : 'balanced'
  const {first, all} = modes[mode]!
  const texts = copy[locale]

  const overview = todayOverview(context, day)
  const open = listTasks(context).filter(
    ({status, parentId}) => status !== 'completed' && !parentId,
  )
  const {eventToday} = overview.events
  const due = tasksOfDay(overview.tasks, mode, stringOrEmpty(body.workspaceId))
  const planned = due.slice(0, all)
  const undated = open
    .filter(task => !dateOf(task))
    .slice(0, MAX_UNDATED_TASKS)
    .map((task): Candidate => ({task, reason: 'undated'}))
  if (planned.length + undated.length + eventToday.length === 0) {
    throw localizedError(context, 400, 'noInput')
  }

  const minutes = planned.reduce(
    (sum, {task}) => sum + (Number(task.durationMinutes) || DEFAULT_MINUTES),
    0,
  )
  const meetings = eventToday.filter(({allDay}) => !allDay)
  const meetingMinutes = meetings.reduce(
    (sum, {start, end}) =>
      sum + (Date.parse(stringOrEmpty(end)) - Date.parse(stringOrEmpty(start))) / MINUTE,
    0,
  )
  const load = minutes + meetingMinutes
  const moved = due.slice(all).flatMap(({task, reason}) => {
    const isForToday = reason === 'today' && task.scheduledAt
    // Tasks assigned to somebody else stay on their day.
    const isMine = !task.assigneeId || task.assigneeId === userId
    const record = isForToday && isMine ? findRecord(db, 'task', stringOrEmpty(task.id)) : undefined
    return record && hasPermission(context, 'edit', record) ? [record] : []
  })
  const sourceHash = getCurrentCursor(context, userId)
  db.prepare('INSERT OR REPLACE INTO proposed_moves VALUES (?, ?, ?)').run(
    userId,
    sourceHash,
    JSON.stringify(moved.map(({id}) => id)),
  )
  const entries = (candidates: readonly Candidate[]) =>
    candidates.map(({task, reason}) => ({id: task.id, title: task.title, reason: texts[reason]}))
  return {
    date: day,
    timezone: timeZone,
    createdAt: toIsoString(now()),
    sourceHash,
    movedTasks: moved.map(({id, fields: {title}}) => ({task: {id, title}})),
    plans: [
      {
        strategy: stringOrEmpty(body.strategy) || 'realistic',
        headline: texts.headline[mode],
        metrics: {
          tasksCount: planned.length + undated.length,
          estimatedMinutes: minutes,
          includedMeetingsCount: meetings.length,
          overloadLabel: load > 480 ? 'tight' : load > 240 ? 'balanced' : 'without_overload',
        },
        reasons: {visible: [{text: texts.sample}], extra: []},
        primaryTasks: entries(planned.slice(0, first)),
        secondaryTasks: entries(planned.slice(first)),
        unclearTasks: entries(undated),
        workspaceFocusId: stringOrEmpty(body.workspaceId) || null,
        confidence: 0.5,
      },
    ],
  }
}

export function todayPlan({db, userId}: Pick<ServiceContext, 'db' | 'userId'>, day: string) {
  const row = db
    .prepare('SELECT id, plan FROM day_plans WHERE userId = ? AND day = ?')
    .get(userId, day)
  return row ? {...(JSON.parse(row.plan as string) as Fields), id: row.id} : null
}

/** Moves tasks left out of the plan to the same time on the next day, unless they were rescheduled since. */
function moveTasks(context: RequestContext, {date, sourceHash}: Fields) {
  const {db, timeZone, userId} = context
  const proposed = db
    .prepare('DELETE FROM proposed_moves WHERE userId = ? AND sourceHash = ? RETURNING taskIds')
    .get(userId, stringOrEmpty(sourceHash))
  for (const id of JSON.parse(stringOrEmpty(proposed?.taskIds) || '[]') as string[]) {
    const task = findRecord(db, 'task', id)
    if (!task || task.deletedAt !== null || !hasPermission(context, 'edit', task)) continue
    const at = Date.parse(stringOrEmpty(task.fields.scheduledAt))
    if (task.fields.completedAt || Number.isNaN(at) || instantToLocalDate(timeZone, at) !== date)
      continue
    const scheduledAt = toIsoString(addLocalDays(timeZone, at, 1))
    changeTask(context, task, {scheduledAt})
  }
}

/** Adds titles to the plan's tasks. The app sends only IDs, and a task may be deleted later. */
function withTitles(context: RequestContext, groups: unknown) {
  const titles = new Map(listTasks(context).map(({id, title}) => [id, title]))
  const addTitle = (entry: unknown) =>
    isObject(entry) && titles.has(entry.id) ? {title: titles.get(entry.id), ...entry} : entry
  return Object.fromEntries(
    Object.entries(objectOrEmpty(groups)).map(([group, entries]) => [
      group,
      Array.isArray(entries) ? entries.map(addTitle) : entries,
    ]),
  )
}

export const dayPlan: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS day_plans (
      id TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      day TEXT NOT NULL, plan TEXT NOT NULL,
      UNIQUE (userId, day)
    );
    CREATE TABLE IF NOT EXISTS proposed_moves (
      userId TEXT PRIMARY KEY REFERENCES users (id) ON DELETE CASCADE,
      sourceHash TEXT NOT NULL, taskIds TEXT NOT NULL
    );
  `,
  routes: [
    {
      method: 'GET',
      path: '/ai-plan',
      handle: context => ({plan: todayPlan(context, parseRequestedDate(context))}),
    },
    {
      method: 'POST',
      path: '/ai-plan/generate',
      handle(context) {
        requireAiConsent(context)
        return proposePlan(context)
      },
    },
    {
      method: 'POST',
      path: '/ai-plan',
      handle(context) {
        const {db, userId, newId} = context
        const plan = objectOrEmpty(context.request.body)
        if (typeof plan.date !== 'string' || !isLocalDate(plan.date)) {
          throw localizedError(context, 400, 'invalid', 'date')
        }
        moveTasks(context, plan)
        const tasks = withTitles(context, plan.tasks)
        db.prepare(
          'INSERT OR REPLACE INTO day_plans (id, userId, day, plan) VALUES (?, ?, ?, ?)',
        ).run(newId(), userId, plan.date, JSON.stringify({...plan, tasks}))
        return todayPlan(context, plan.date)
      },
    },
    {
      method: 'DELETE',
      path: '/ai-plan/:id',
      handle: ({db, userId, params}) =>
        void db
          .prepare('DELETE FROM day_plans WHERE id = ? AND userId = ?')
          .run(params.id!, userId),
    },
  ],
}
