import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import {readTaskDate} from '@/data/recurrence/taskDay'
import type {Task, TaskPriority, Workspace} from '@/data/types'
import {addDays, safeDate, startOfDay} from '@/i18n/dates'
import {i18n} from '@/i18n/i18n'
import type {TaskDueFilter, TaskGroupId, TaskSortKey, TaskTab} from './constants'
import {getNumericDayText} from './dateTexts'

/**
 * Selects, sorts and groups the tasks of each tab. For one list, pass the same `now` to all
 * functions, so that their results agree.
 */

// Days

export const endOfDay = (date: Date): Date => new Date(addDays(startOfDay(date), 1).getTime() - 1)

/**
 * Caches the day of the last `now`: a list calls `isToday` thousands of times with the same one.
 */
let lastDay = {moment: Number.NaN, start: 0, end: 0}

export function isToday(date: Date, now = new Date()): boolean {
  const moment = now.getTime()
  if (moment !== lastDay.moment) {
    const start = startOfDay(now)
    lastDay = {moment, start: start.getTime(), end: addDays(start, 1).getTime()}
  }
  return date.getTime() >= lastDay.start && date.getTime() < lastDay.end
}

export const isTomorrow = (date: Date, now = new Date()): boolean => isToday(date, addDays(now, 1))

export const isPast = (date: Date, now = new Date()): boolean => date < now

export const isWithinInterval = (date: Date, {start, end}: {start: Date; end: Date}): boolean =>
  date >= start && date <= end

// Single tasks

/** Returns a task's scheduled date, or else its deadline. */
export const getTaskDate = memoizeByRecord(
  (task: Task) => readTaskDate(task, 'scheduledAt') ?? readTaskDate(task, 'deadline'),
)

export const isTaskCompleted = (task: Pick<Task, 'status' | 'completedAt'>): boolean =>
  task.status === 'completed' || !!task.completedAt

export function isTaskOverdue(task: Task, now = new Date()): boolean {
  const date = getTaskDate(task)
  return date !== null && isPast(date, now) && !isToday(date, now) && !isTaskCompleted(task)
}

export function getWorkspaceForTask(
  task: Pick<Task, 'workspaceId' | 'workspace'>,
  workspacesById: ReadonlyMap<string, Workspace>,
): Workspace | null {
  const id = workspaceIdOf(task)
  return id === null ? null : (workspacesById.get(id) ?? task.workspace ?? null)
}

export const isSharedWorkspace = (workspace: Workspace | null): boolean =>
  workspace !== null && (workspace.visibility === 'Shared' || !!workspace.members?.length)

// Tabs

export function getTaskTabMatch(task: Task, tab: TaskTab, now = new Date()): boolean {
  if (task.archivedAt) return false
  if (tab === 'all') return true
  const isCompleted = isTaskCompleted(task)
  if (tab === 'completed' || isCompleted) return tab === 'completed' && isCompleted
  if (task.status === tab) return true
  const date = getTaskDate(task)
  if (!date) return false
  return tab === 'today' ? isToday(date, now) : !isPast(date, now) && !isToday(date, now)
}

/** Counts a tab's tasks. On the tabs “all” and “upcoming”, a series counts as one task. */
export function getTaskTabCount(tasks: readonly Task[], tab: TaskTab, now = new Date()): number {
  const countsSeries = tab === 'all' || tab === 'upcoming'
  const seriesIds = new Set<string>()
  let count = 0
  for (const task of tasks) {
    if (!getTaskTabMatch(task, tab, now)) continue
    if (countsSeries && task.seriesId) seriesIds.add(task.seriesId)
    else count += 1
  }
  return count + seriesIds.size
}

// Search and filters

const getDateSearchText = (value: string | null | undefined) => {
  const date = safeDate(value)
  return date ? `${date.toISOString()} ${getNumericDayText(date)}` : ''
}

/** Returns the lower-case text that a search looks through, including that of subtasks. */
export const getTaskSearchText: (task: Task) => string = memoizeByRecord(task =>
  [
    task.title,
    task.description ?? '',
    task.workspace?.name ?? '',
    getDateSearchText(task.scheduledAt),
    getDateSearchText(task.deadline),
    ...(task.subtasks ?? []).map(subtask => getTaskSearchText(subtask)),
  ]
    .join(' ')
    .toLowerCase(),
)

export function getDueFilterMatch(task: Task, filter: TaskDueFilter, now = new Date()): boolean {
  const date = getTaskDate(task)
  if (!date || filter === 'noDate') return !date && filter === 'noDate'
  switch (filter) {
    case 'today':
      return isToday(date, now)
    case 'tomorrow':
      return isTomorrow(date, now)
    case 'overdue':
      return isTaskOverdue(task, now)
    case 'week':
      return isWithinInterval(date, {start: startOfDay(now), end: endOfDay(addDays(now, 7))})
  }
}

// Order

const PRIORITY_WEIGHTS: Readonly<Record<TaskPriority, number>> = {
  urgent: 4,
  high: 3,
  medium: 2,
  low: 1,
  none: 0,
}

/** Sorts tasks without a date after all others. */
const AFTER_ALL_DATES = Number.MAX_SAFE_INTEGER

const timeOf = (value: string | null | undefined) => safeDate(value)?.getTime() ?? 0
const activityTime = (task: Task) => timeOf(task.updatedAt) || timeOf(task.createdAt)

interface SortEntry {
  task: Task
  /** Compared element by element; smaller values come first. */
  sortKey: readonly [number | string, number]
  createdAt: number
}

const createSortEntryBy = (sortKey: (task: Task) => SortEntry['sortKey']) =>
  memoizeByRecord((task: Task): SortEntry => ({
    task,
    sortKey: sortKey(task),
    createdAt: timeOf(task.createdAt),
  }))

const ORDERS = {
  date: createSortEntryBy(task => {
    const date = getTaskDate(task)
    return date ? [date.getTime(), 0] : [AFTER_ALL_DATES, -activityTime(task)]
  }),
  completion: createSortEntryBy(task => [-(timeOf(task.completedAt) || activityTime(task)), 0]),
  priority: createSortEntryBy(task => [-(PRIORITY_WEIGHTS[task.priority ?? 'none'] ?? 0), 0]),
  workspace: createSortEntryBy(task => [task.workspace?.name ?? '', 0]),
  created: createSortEntryBy(task => [-timeOf(task.createdAt), 0]),
}

const compareValues = (a: number | string, b: number | string): number =>
  typeof a === 'number' && typeof b === 'number' ? a - b : String(a).localeCompare(String(b))

const compareSortEntries = (a: SortEntry, b: SortEntry): number =>
  compareValues(a.sortKey[0], b.sortKey[0]) ||
  a.sortKey[1] - b.sortKey[1] ||
  a.createdAt - b.createdAt ||
  Number(a.task.id > b.task.id) - Number(a.task.id < b.task.id)

/** When sorting by date, completed tasks are sorted by completion date instead, latest first. */
const completedOrder = (key: TaskSortKey) => (key === 'date' ? 'completion' : key)

export function compareTasks(key: TaskSortKey, a: Task, b: Task): number {
  const toSortEntry = ORDERS[isTaskCompleted(a) && isTaskCompleted(b) ? completedOrder(key) : key]
  return compareSortEntries(toSortEntry(a), toSortEntry(b))
}

/**
 * Sorts open tasks first, then completed ones. The two parts are sorted separately: they have
 * different orders, and a single sort would be inconsistent.
 */
export function sortTasks(tasks: readonly Task[], key: TaskSortKey): Task[] {
  const sortBy = (order: keyof typeof ORDERS, completed: boolean) =>
    tasks
      .filter(task => isTaskCompleted(task) === completed)
      .map(ORDERS[order])
      .sort(compareSortEntries)
  return [...sortBy(key, false), ...sortBy(completedOrder(key), true)].map(({task}) => task)
}

// Groups

export interface TaskGroup {
  id: TaskGroupId
  label: string
  tasks: Task[]
  /** The group's total, set when `tasks` contains only the first of them. */
  count?: number
}

const GROUP_IDS = ['overdue', 'today', 'upcoming', 'noDate', 'completed'] as const

function getGroupId(task: Task, now: Date): TaskGroupId {
  if (isTaskCompleted(task)) return 'completed'
  const date = getTaskDate(task)
  if (!date) return 'noDate'
  if (isToday(date, now)) return 'today'
  return isPast(date, now) ? 'overdue' : 'upcoming'
}

/** Groups tasks by date. Omits empty groups and keeps the order of tasks. */
export function groupTasksByDate(tasks: readonly Task[], now = new Date()): TaskGroup[] {
  const groups = new Map<TaskGroupId, Task[]>(GROUP_IDS.map(id => [id, []]))
  for (const task of tasks) groups.get(getGroupId(task, now))!.push(task)
  return GROUP_IDS.map(id => ({
    id,
    label: i18n.t(`taskGroups.${id}`),
    tasks: groups.get(id)!,
  })).filter(group => group.tasks.length > 0)
}
