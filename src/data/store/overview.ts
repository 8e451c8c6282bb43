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
import {uniqueById} from '../model/lists'
import {memoizeByRecord} from '../model/memoizeByRecord'
import {readTaskDate} from '../recurrence/taskDay'
import {canonicalizeTaskHierarchy} from '../model/taskTree'

export const emptyTodayOverview: TodayOverview = {
  events: {eventToday: [], eventUpcoming: []},
  tasks: {overdue: [], dueToday: [], upcoming: []},
}

const TASK_SECTIONS = ['overdue', 'dueToday', 'upcoming'] as const
type TaskSections = TodayOverview['tasks']

/** Returns the overview with `change` applied to each task list. */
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

/** Returns the overview with `change` applied to both event lists. */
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

/** `start` can be only a clock time. Then `date` has the day. */
const eventDay = ({start, date}: CalendarEvent) => (start && !isClockTime(start) ? start : date)

type MaybeText = string | null | undefined

type DayPosition = 'past' | 'today' | 'future' | null

/** True for the usual ISO format, which can be compared as text. That matters with thousands of records. */
const isCanonicalInstant = (text: string) =>
  text.length === 'YYYY-MM-DDTHH:MM:SS.mmmZ'.length && text.endsWith('Z')

/**
 * Returns a function that classifies instants relative to the local day of `now`; null without an instant.
 */
function createDayClassifier(now: Date) {
  const start = startOfDay(now)
  const from = start.toISOString()
  const to = new Date(start.getFullYear(), start.getMonth(), start.getDate() + 1).toISOString()
  return (value: MaybeText): DayPosition => {
    if (!value) return null
    if (isCanonicalInstant(value)) {
      return value < from ? 'past' : value < to ? 'today' : 'future'
    }
    if (isSameLocalDay(value, now)) return 'today'
    const date = toDate(value)
    return date !== null && startOfDay(date) < start ? 'past' : 'future'
  }
}

/**
 * Occurrences without a time are stored as midnight in the series' time zone, which can be another day on
 * this device.
 */
const getSeriesDay = memoizeByRecord(
  (task: Task) => readTaskDate(task, 'scheduledAt')?.toISOString() ?? null,
)

/** Time zones differ by up to 26 hours. */
const MAX_ZONE_DIFFERENCE_DAYS = 2

/** Like `createDayClassifier`, for tasks. */
function createTaskClassifier(now: Date) {
  const classifyDate = createDayClassifier(now)
  const earliest = startOfDay(addDays(now, -MAX_ZONE_DIFFERENCE_DAYS)).toISOString()
  const latest = startOfDay(addDays(now, MAX_ZONE_DIFFERENCE_DAYS + 1)).toISOString()
  return (task: Task): DayPosition => {
    const {scheduledAt, scheduledHasTime, seriesId} = task
    if (!seriesId || !scheduledAt || scheduledHasTime)
      return classifyDate(scheduledAt || task.deadline)
    // Time zone conversions are slow, so they are only done for dates near today.
    if (isCanonicalInstant(scheduledAt)) {
      if (scheduledAt < earliest) return 'past'
      if (scheduledAt >= latest) return 'future'
    }
    return classifyDate(getSeriesDay(task))
  }
}

/** Derives the overview from the store's records. */
export function buildLocalTodayOverview(
  tasks: readonly Task[],
  events: readonly CalendarEvent[],
  now: Date,
): TodayOverview {
  const classifyDate = createDayClassifier(now)
  const classifyTask = createTaskClassifier(now)
  const overview: TodayOverview = {
    events: {eventToday: [], eventUpcoming: []},
    tasks: {overdue: [], dueToday: [], upcoming: []},
  }
  for (const event of events) {
    const position = classifyDate(eventDay(event))
    if (position === 'today') overview.events.eventToday.push(event)
    else if (position === 'future') overview.events.eventUpcoming!.push(event)
  }
  for (const task of tasks) {
    if (task.status === 'completed') continue
    const position = classifyTask(task)
    if (position === 'past') overview.tasks.overdue.push(task)
    if (position === 'today' || task.status === 'today') overview.tasks.dueToday.push(task)
    if (task.status === 'upcoming') overview.tasks.upcoming.push(task)
  }
  return overview
}

/** Adds the tasks that only the service's overview contains: it can list more tasks than this device has. */
export function retainServerOnlyOverviewTasks(
  rebuilt: TodayOverview,
  previous: TodayOverview,
  ...tasks: (readonly Task[])[]
): TodayOverview {
  // Fast path: usually no task is missing.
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
 * Rebuilds the overview after the store's tasks or events have changed. Tasks that were removed from the
 * store are also removed from the overview, and so are completed ones: `completedAt` counts, because the
 * service may send an older `status` with it.
 */
export function rebuildTodayOverview(
  previous: {tasks: Task[]; events: CalendarEvent[]; todayOverview: TodayOverview},
  change: {tasks?: Task[]; events?: CalendarEvent[]},
  now: Date,
): TodayOverview {
  const {tasks = previous.tasks, events = previous.events} = change
  const openTasks = tasks.filter(({completedAt}) => !completedAt)
  return retainServerOnlyOverviewTasks(
    buildLocalTodayOverview(openTasks, events, now),
    previous.todayOverview,
    tasks,
    previous.tasks,
  )
}

/** Normalizes the task lists of the service's overview. */
export const canonicalizeTodayOverviewTasks = (overview: TodayOverview): TodayOverview =>
  mapOverviewTasks(overview, list =>
    canonicalizeTaskHierarchy(list.map(normalizeTaskRecurrenceMetadata)),
  )

const isGenerated = (record: {isVirtual?: boolean}) => record.isVirtual === true
const isStored = (record: {isVirtual?: boolean}) => record.isVirtual !== true

/** Removes duplicate IDs and occurrences. A stored occurrence replaces the generated one. */
export function canonicalizeTasks(tasks: readonly Task[], previous?: readonly Task[]): Task[] {
  const unique = uniqueById(tasks).map(normalizeTaskRecurrenceMetadata)
  const generated = unique.filter(isGenerated)
  return canonicalizeTaskHierarchy(
    generated.length > 0 ? mergeTasksWithOccurrences(generated, unique.filter(isStored)) : unique,
    previous,
  )
}

/** Removes duplicate IDs and occurrences. A stored occurrence replaces the generated one. */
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

/**
 * Returns the day plan from a response, in any of the fields that services use. Its ID may be outside the
 * plan.
 */
export function extractTodayPlan(reply: unknown): TodayPlan | null {
  if (!isRecord(reply)) return null
  const plans = Array.isArray(reply.plans) ? reply.plans : []
  const plan = [reply.plan, reply.todayPlan, reply.data, plans[0], reply].find(isPlan) ?? null
  return plan && plan.id === undefined && reply.id !== undefined ? {...plan, id: reply.id} : plan
}

/** Sets the local day that a plan was requested for. The service may send `date` in any form, or none. */
export const setPlanDate = (plan: TodayPlan | null, day: Date): TodayPlan | null =>
  plan && {...plan, date: toLocalDateInput(day)}
