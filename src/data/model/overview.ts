import {isSameLocalDay, startOfLocalDay, toDate} from '@/i18n/dates'
import {
  normalizeEventRecurrenceMetadata,
  normalizeTaskRecurrenceMetadata,
} from '../recurrence/rules'
import {getTaskIdentity} from '../recurrence/rules'
import {mergeEventsWithOccurrences} from '../recurrence/events'
import {mergeTasksWithOccurrences} from '../recurrence/tasks'
import type {CalendarEvent, PendingUndoDelete, Task, TodayOverview, TodayPlan} from '../types'
import {uniqueById} from './lists'
import {canonicalizeTaskHierarchy, findTaskInTree, replaceTaskInTaskTree} from './taskTree'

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

const CLOCK_TIME = /^(\d{1,2}|--):(\d{2}|--)$/

/** A start that is only a time of day says nothing about the day; then `date` does. */
const eventDay = ({start, date}: CalendarEvent) => (start && !CLOCK_TIME.test(start) ? start : date)
const taskDay = ({scheduledAt, deadline}: Task) => scheduledAt || deadline

function isBeforeDay(value: string | null | undefined, now: Date): boolean {
  const date = toDate(value)
  return date !== null && startOfLocalDay(date) < startOfLocalDay(now)
}

const isComingDay = (value: string | undefined, now: Date) =>
  Boolean(value) && !isSameLocalDay(value, now) && !isBeforeDay(value, now)

/** The overview as this device works it out from its own records. */
export function buildLocalTodayOverview(
  tasks: readonly Task[],
  events: readonly CalendarEvent[],
  now: Date,
): TodayOverview {
  const open = tasks.filter(task => task.status !== 'completed')
  return {
    events: {
      eventToday: events.filter(event => isSameLocalDay(eventDay(event), now)),
      eventUpcoming: events.filter(event => isComingDay(eventDay(event), now)),
    },
    tasks: {
      overdue: open.filter(task => isBeforeDay(taskDay(task), now)),
      dueToday: open.filter(task => task.status === 'today' || isSameLocalDay(taskDay(task), now)),
      upcoming: tasks.filter(task => task.status === 'upcoming'),
    },
  }
}

/** Keeps the tasks that only the previous overview knew: the service lists more than this device holds. */
export function retainServerOnlyOverviewTasks(
  rebuilt: TodayOverview,
  previous: TodayOverview,
  tasks: readonly Task[],
): TodayOverview {
  const known = new Set(tasks.map(getTaskIdentity))
  for (const section of TASK_SECTIONS) {
    for (const task of rebuilt.tasks[section]) known.add(getTaskIdentity(task))
  }
  return mapOverviewTasks(rebuilt, (list, section) => {
    const others = previous.tasks[section].filter(task => !known.has(getTaskIdentity(task)))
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
    tasks === held.tasks ? tasks : [...tasks, ...held.tasks],
  )
}

const putInPlace = <Item extends {id: string}>(items: Item[], item: Item): Item[] =>
  items.some(({id}) => id === item.id)
    ? items.map(other => (other.id === item.id ? item : other))
    : [...items, item]

const without = <Item extends {id: string}>(items: Item[], id: string): Item[] =>
  items.some(item => item.id === id) ? items.filter(item => item.id !== id) : items

/** Puts a top-level task into the lists that it belongs to and takes it out of the others. */
export function restoreTaskToOverview(
  overview: TodayOverview,
  task: Task,
  now: Date,
): TodayOverview {
  const isOpen = task.status !== 'completed' && !task.completedAt
  const belongs: Record<keyof TaskSections, boolean> = {
    overdue: isOpen && isBeforeDay(taskDay(task), now),
    dueToday: isOpen && (task.status === 'today' || isSameLocalDay(taskDay(task), now)),
    upcoming: isOpen && task.status === 'upcoming',
  }
  return mapOverviewTasks(overview, (list, section) =>
    belongs[section] ? putInPlace(list, task) : without(list, task.id),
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
  const day = eventDay(event)
  const {eventToday, eventUpcoming = []} = cleared.events
  if (isSameLocalDay(day, now)) {
    return {...cleared, events: {...cleared.events, eventToday: [...eventToday, event]}}
  }
  return isComingDay(day, now)
    ? {...cleared, events: {...cleared.events, eventUpcoming: [...eventUpcoming, event]}}
    : cleared
}

/** Leaves out the record whose delete can still be undone. */
export function filterPendingOverview(
  overview: TodayOverview,
  pending: Pick<PendingUndoDelete, 'kind' | 'entityId'> | null | undefined,
): TodayOverview {
  if (pending?.kind === 'task') {
    return mapOverviewTasks(overview, list => without(list, pending.entityId))
  }
  return pending?.kind === 'event'
    ? mapOverviewEvents(overview, list => without(list, pending.entityId))
    : overview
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

const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const isPlan = (value: unknown): value is TodayPlan =>
  isRecord(value) &&
  (typeof value.headline === 'string' ||
    typeof value.strategy === 'string' ||
    Array.isArray(value.primaryTasks) ||
    Array.isArray(value.secondaryTasks) ||
    (isRecord(value.tasks) && Array.isArray(value.tasks.primaryTasks)))

/** The day plan in a reply, wherever the service put it. */
export function extractTodayPlan(reply: unknown): TodayPlan | null {
  if (!isRecord(reply)) return null
  const plans = Array.isArray(reply.plans) ? reply.plans : []
  return [reply.plan, reply.todayPlan, reply.data, plans[0], reply].find(isPlan) ?? null
}
