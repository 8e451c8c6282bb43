import {isClockTime} from '@/i18n/clockTimes'
import {addDays, isSameLocalDay, startOfDay, toDate, toLocalDateInput} from '@/i18n/dates'
import {
  getTaskIdentity,
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {mergeEventsWithOccurrences} from '../recurrence/events'
import {mergeTasksWithOccurrences} from '../recurrence/tasks'
import type {CalendarEvent, Task, TodayOverview, TodayPlan} from '../types'
import {isRecord} from '@/auth/api/errors'
import {upsertById, uniqueById} from '../model/lists'
import {memoizeByRecord} from '../model/memoizeByRecord'
import {readTaskDate} from '../recurrence/taskDay'
import {canonicalizeTaskHierarchy, findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'

export const emptyTodayOverview: TodayOverview = {
  events: {eventToday: [], eventUpcoming: []},
  tasks: {overdue: [], dueToday: [], upcoming: []},
}

const TASK_SECTIONS = ['overdue', 'dueToday', 'upcoming'] as const
type TaskSections = TodayOverview['tasks']

/** The same overview with each task list replaced by what `change` makes of it. */
export function mapOverviewTasks(
  overview: TodayOverview,
  change: (tasks: Task[], section: keyof TaskSections) => Task[],
): TodayOverview {
  const tasks: TaskSections = {...overview.tasks}
  for (const section of TASK_SECTIONS) {
    tasks[section] = change(overview.tasks?.[section] ?? [], section)
  }
  return {...overview, tasks}
}

/** The same overview with both event lists replaced by what `change` makes of them. */
export function mapOverviewEvents(
  overview: TodayOverview,
  change: (events: CalendarEvent[], section: 'eventToday' | 'eventUpcoming') => CalendarEvent[],
): TodayOverview {
  return {
    ...overview,
    events: {
      ...overview.events,
      eventToday: change(overview.events?.eventToday ?? [], 'eventToday'),
      eventUpcoming: change(overview.events?.eventUpcoming ?? [], 'eventUpcoming'),
    },
  }
}

/** A start that is only a time of day says nothing about the day; then `date` does. */
const eventDay = ({start, date}: CalendarEvent) => (start && !isClockTime(start) ? start : date)

type MaybeText = string | null | undefined

type Place = 'past' | 'today' | 'coming' | null

/** An account has thousands of them, nearly all in the one form whose texts compare as the instants do. */
const isUsualInstant = (text: string) =>
  text.length === 'YYYY-MM-DDTHH:MM:SS.mmmZ'.length && text.endsWith('Z')

/** Tells where instants lie from the local day of `now`; without an instant there is no place. */
function createDay(now: Date) {
  const start = startOfDay(now)
  const from = start.toISOString()
  const to = new Date(start.getFullYear(), start.getMonth(), start.getDate() + 1).toISOString()
  return (value: MaybeText): Place => {
    if (!value) return null
    if (isUsualInstant(value)) {
      return value < from ? 'past' : value < to ? 'today' : 'coming'
    }
    if (isSameLocalDay(value, now)) return 'today'
    const date = toDate(value)
    return date !== null && startOfDay(date) < start ? 'past' : 'coming'
  }
}

/** Of an occurrence without a time, which is kept by its series' midnight: another day may be that here. */
const getSeriesDay = memoizeByRecord(
  (task: Task) => readTaskDate(task, 'scheduledAt')?.toISOString() ?? null,
)

/** Two zones are up to 26 hours apart. */
const MOST_DAYS_APART = 2

/** Where tasks lie, seen from the local day of `now`. */
function createTaskDay(now: Date) {
  const placeOf = createDay(now)
  const earliest = startOfDay(addDays(now, -MOST_DAYS_APART)).toISOString()
  const latest = startOfDay(addDays(now, MOST_DAYS_APART + 1)).toISOString()
  return (task: Task): Place => {
    const {scheduledAt, scheduledHasTime, seriesId} = task
    if (!seriesId || !scheduledAt || scheduledHasTime) return placeOf(scheduledAt || task.deadline)
    // To ask the zone about thousands of them would take longer than all else, and of most the place is plain.
    if (isUsualInstant(scheduledAt)) {
      if (scheduledAt < earliest) return 'past'
      if (scheduledAt >= latest) return 'coming'
    }
    return placeOf(getSeriesDay(task))
  }
}

/** The overview as this device works it out from its own records. */
export function buildLocalTodayOverview(
  tasks: readonly Task[],
  events: readonly CalendarEvent[],
  now: Date,
): TodayOverview {
  const placeOf = createDay(now)
  const placeOfTask = createTaskDay(now)
  const overview: TodayOverview = {
    events: {eventToday: [], eventUpcoming: []},
    tasks: {overdue: [], dueToday: [], upcoming: []},
  }
  for (const event of events) {
    const place = placeOf(eventDay(event))
    if (place === 'today') overview.events.eventToday.push(event)
    else if (place === 'coming') overview.events.eventUpcoming!.push(event)
  }
  for (const task of tasks) {
    if (task.status === 'completed') continue
    const place = placeOfTask(task)
    if (place === 'past') overview.tasks.overdue.push(task)
    if (place === 'today' || task.status === 'today') overview.tasks.dueToday.push(task)
    if (task.status === 'upcoming') overview.tasks.upcoming.push(task)
  }
  return overview
}

/** Keeps the tasks that only the previous overview knew: the service lists more than this device holds. */
export function retainServerOnlyOverviewTasks(
  rebuilt: TodayOverview,
  previous: TodayOverview,
  ...tasks: (readonly Task[])[]
): TodayOverview {
  // Nearly always nothing is missing, and the account's tasks needn't be looked at.
  const isComplete = (section: keyof TaskSections) =>
    previous.tasks[section].every((task, at) => {
      const current = rebuilt.tasks[section][at]
      return task === current || task.id === current?.id
    })
  if (TASK_SECTIONS.every(isComplete)) return rebuilt
  const shown = new Set(TASK_SECTIONS.flatMap(section => rebuilt.tasks[section].map(({id}) => id)))
  const isMissing = ({id}: Task) => !shown.has(id)
  if (!TASK_SECTIONS.some(section => previous.tasks[section].some(isMissing))) return rebuilt
  const known = new Set(tasks.flatMap(list => list.map(getTaskIdentity)))
  for (const section of TASK_SECTIONS) {
    for (const task of rebuilt.tasks[section]) known.add(getTaskIdentity(task))
  }
  return mapOverviewTasks(rebuilt, (list, section) => {
    const others = previous.tasks[section].filter(
      task => isMissing(task) && !known.has(getTaskIdentity(task)),
    )
    return others.length > 0 ? [...list, ...others] : list
  })
}

/**
 * The overview after the store's tasks or events have changed as a whole. A task that the store held
 * before and no longer does is gone, so it is not taken for one that only the service knows.
 */
export function rebuildTodayOverview(
  held: {tasks: Task[]; events: CalendarEvent[]; todayOverview: TodayOverview},
  change: {tasks?: Task[]; events?: CalendarEvent[]},
  now: Date,
): TodayOverview {
  const {tasks = held.tasks, events = held.events} = change
  return retainServerOnlyOverviewTasks(
    buildLocalTodayOverview(tasks, events, now),
    held.todayOverview,
    tasks,
    held.tasks,
  )
}

const without = <Item extends {id: string}>(items: Item[], id: string): Item[] =>
  items.some(item => item.id === id) ? items.filter(item => item.id !== id) : items

/** Puts a top-level task into the lists that it belongs to and takes it out of the others. */
export function restoreTaskToOverview(
  overview: TodayOverview,
  task: Task,
  now: Date,
): TodayOverview {
  const place = createTaskDay(now)(task)
  const isOpen = task.status !== 'completed' && !task.completedAt
  const belongs: Record<keyof TaskSections, boolean> = {
    overdue: isOpen && place === 'past',
    dueToday: isOpen && (task.status === 'today' || place === 'today'),
    upcoming: isOpen && task.status === 'upcoming',
  }
  return mapOverviewTasks(overview, (list, section) =>
    belongs[section] ? upsertById(list, task) : without(list, task.id),
  )
}

/** The overview after a task or subtask has changed. */
export function mergeTaskIntoOverview(
  overview: TodayOverview,
  task: Task,
  now: Date,
): TodayOverview {
  const shown = findTaskInOverview(overview, task.id)
  if (shown?.parentId) {
    return mapOverviewTasks(overview, list => replaceTaskInTaskTree(list, task.id, task))
  }
  return shown || !task.parentId ? restoreTaskToOverview(overview, task, now) : overview
}

/** The first copy of the task in the overview, at any depth. */
export function findTaskInOverview(overview: TodayOverview, id: string): Task | undefined {
  for (const section of TASK_SECTIONS) {
    const task = findTaskInTree(overview.tasks[section], id)
    if (task) return task
  }
  return undefined
}

/** Puts the event where its day belongs; a past one is left out. */
export function restoreEventToOverview(
  overview: TodayOverview,
  event: CalendarEvent,
  now: Date,
): TodayOverview {
  const cleared = mapOverviewEvents(overview, list => without(list, event.id))
  const place = createDay(now)(eventDay(event))
  const {eventToday, eventUpcoming = []} = cleared.events
  if (place === 'today') {
    return {...cleared, events: {...cleared.events, eventToday: [...eventToday, event]}}
  }
  return place === 'coming'
    ? {...cleared, events: {...cleared.events, eventUpcoming: [...eventUpcoming, event]}}
    : cleared
}

/** Tidies the task lists of an overview that came from the service. */
export const canonicalizeTodayOverviewTasks = (overview: TodayOverview): TodayOverview =>
  mapOverviewTasks(overview, list =>
    canonicalizeTaskHierarchy(list.map(normalizeTaskRecurrenceMetadata)),
  )

const isGenerated = (record: {isVirtual?: boolean}) => record.isVirtual === true
const isStored = (record: {isVirtual?: boolean}) => record.isVirtual !== true

/** One entry per id and per occurrence; a stored occurrence replaces the generated one. */
export function canonicalizeTasks(tasks: readonly Task[], previous?: readonly Task[]): Task[] {
  const unique = uniqueById(tasks).map(normalizeTaskRecurrenceMetadata)
  const generated = unique.filter(isGenerated)
  return canonicalizeTaskHierarchy(
    generated.length > 0 ? mergeTasksWithOccurrences(generated, unique.filter(isStored)) : unique,
    previous,
  )
}

/** One entry per id and per occurrence; a stored occurrence replaces the generated one. */
export function canonicalizeEvents(events: readonly CalendarEvent[]): CalendarEvent[] {
  const unique = uniqueById(events).map(normalizeEventRecurrenceMetadata)
  const generated = unique.filter(isGenerated)
  return generated.length > 0
    ? mergeEventsWithOccurrences(generated, unique.filter(isStored))
    : unique
}

const isPlan = (value: unknown): value is TodayPlan =>
  isRecord(value) &&
  (typeof value.headline === 'string' ||
    typeof value.strategy === 'string' ||
    Array.isArray(value.primaryTasks) ||
    Array.isArray(value.secondaryTasks) ||
    (isRecord(value.tasks) && Array.isArray(value.tasks.primaryTasks)))

/** The day plan in a reply, wherever the service put it. Its ID may be beside it. */
export function extractTodayPlan(reply: unknown): TodayPlan | null {
  if (!isRecord(reply)) return null
  const plans = Array.isArray(reply.plans) ? reply.plans : []
  const plan = [reply.plan, reply.todayPlan, reply.data, plans[0], reply].find(isPlan) ?? null
  return plan && plan.id === undefined && reply.id !== undefined ? {...plan, id: reply.id} : plan
}

/** Sets the local day that a plan was requested for. The service may send `date` in any form, or none. */
export const datePlan = (plan: TodayPlan | null, day: Date): TodayPlan | null =>
  plan && {...plan, date: toLocalDateInput(day)}
