import {isClockTime} from '@/i18n/clockTimes'
import {addDays, isSameLocalDay, startOfDay, toDate, toLocalDateInput} from '@/i18n/dates'
import type {CalendarEvent, Task, TodayOverview, TodayPlan} from '../types'
import {isRecord} from '@/auth/api/errors'
import {filterRecordsWithId, reuseListIfEqual, uniqueById} from '../model/lists'
import {coerceRecords} from './coerceRecords'
import {memoizeByRecord} from '../model/memoizeByRecord'
import {isTaskSeriesOccurrence} from '../recurrence/rules'
import {readTaskDate} from '../recurrence/taskDay'

export const emptyTodayOverview: TodayOverview = {
  events: {eventToday: [], eventUpcoming: []},
  tasks: {overdue: [], dueToday: [], upcoming: []},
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
export function buildTodayOverview(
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
    // The service may send an older `status` with `completedAt`.
    if (task.status === 'completed' || task.completedAt) continue
    const position = classifyTask(task)
    if (position === 'past') overview.tasks.overdue.push(task)
    if (position === 'today' || task.status === 'today') overview.tasks.dueToday.push(task)
    if (task.status === 'upcoming') overview.tasks.upcoming.push(task)
  }
  return overview
}

/** Returns the overview with the lists of `current` that contain the same records. */
export const reuseOverviewLists = (current: TodayOverview, next: TodayOverview): TodayOverview => ({
  events: {
    eventToday: reuseListIfEqual(current.events.eventToday, next.events.eventToday),
    eventUpcoming: reuseListIfEqual(current.events.eventUpcoming!, next.events.eventUpcoming!),
  },
  tasks: {
    overdue: reuseListIfEqual(current.tasks.overdue, next.tasks.overdue),
    dueToday: reuseListIfEqual(current.tasks.dueToday, next.tasks.dueToday),
    upcoming: reuseListIfEqual(current.tasks.upcoming, next.tasks.upcoming),
  },
})

/** Adds the tasks that only the service's overview contains, so they are shown and can be edited. */
export function withOverviewTasks(tasks: Task[], overview: unknown): Task[] {
  if (!isRecord(overview) || !isRecord(overview.tasks)) return tasks
  const listed = new Set<string>()
  const addIds = (list: unknown) => {
    for (const {id, subtasks} of filterRecordsWithId<Task>(list)) {
      listed.add(id)
      addIds(subtasks)
    }
  }
  addIds(tasks)
  const {overdue, dueToday, upcoming} = overview.tasks
  const others = [overdue, dueToday, upcoming].flatMap(list => coerceRecords<Task>('task', list))
  // Generated occurrences have their own list.
  const unlisted = uniqueById(others).filter(
    task => !listed.has(task.id) && (task.isVirtual === false || !isTaskSeriesOccurrence(task)),
  )
  return unlisted.length > 0 ? [...tasks, ...unlisted] : tasks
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
