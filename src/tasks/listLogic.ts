import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import {readTaskDate} from '@/data/recurrence/taskDay'
import type {Task, TaskPriority, Workspace} from '@/data/types'
import {addDays, safeDate, startOfDay} from '@/i18n/dates'
import {i18n} from '@/i18n/i18n'
import type {TaskDueFilter, TaskGroupId, TaskSortKey, TaskTab} from './constants'
import {getNumericDayText} from './dateTexts'

/**
 * Which tasks a tab shows, in which order and under which headings. Whoever asks for a whole list hands
 * in one `now`, so that the list agrees with itself.
 */

// Days

export {addDays, startOfDay}

export const endOfDay = (date: Date): Date => new Date(addDays(startOfDay(date), 1).getTime() - 1)

/** A list asks thousands of times about one moment's day. */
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

// One task

/** The day that counts for a task: the planned one, else its deadline. */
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

/** Where a repeating task fills the list, its series counts once. */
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

const searchedDate = (value: string | null | undefined) => {
  const date = safeDate(value)
  return date ? `${date.toISOString()} ${getNumericDayText(date)}` : ''
}

/** Everything by which a search finds a task, with the texts of its subtasks. */
export const getTaskSearchText: (task: Task) => string = memoizeByRecord(task =>
  [
    task.title,
    task.description ?? '',
    task.workspace?.name ?? '',
    searchedDate(task.scheduledAt),
    searchedDate(task.deadline),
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

/** Behind every date. */
const LAST = Number.MAX_SAFE_INTEGER

const timeOf = (value: string | null | undefined) => safeDate(value)?.getTime() ?? 0
const activityTime = (task: Task) => timeOf(task.updatedAt) || timeOf(task.createdAt)

interface Placed {
  task: Task
  /** The smaller goes first, by the first of them that differs. */
  place: readonly [number | string, number]
  createdAt: number
}

const placeBy = (place: (task: Task) => Placed['place']) =>
  memoizeByRecord((task: Task): Placed => ({
    task,
    place: place(task),
    createdAt: timeOf(task.createdAt),
  }))

const ORDERS = {
  date: placeBy(task => {
    const date = getTaskDate(task)
    return date ? [date.getTime(), 0] : [LAST, -activityTime(task)]
  }),
  completion: placeBy(task => [-(timeOf(task.completedAt) || activityTime(task)), 0]),
  priority: placeBy(task => [-(PRIORITY_WEIGHTS[task.priority ?? 'none'] ?? 0), 0]),
  workspace: placeBy(task => [task.workspace?.name ?? '', 0]),
  created: placeBy(task => [-timeOf(task.createdAt), 0]),
}

const compareValues = (a: number | string, b: number | string): number =>
  typeof a === 'number' && typeof b === 'number' ? a - b : String(a).localeCompare(String(b))

const comparePlaced = (a: Placed, b: Placed): number =>
  compareValues(a.place[0], b.place[0]) ||
  a.place[1] - b.place[1] ||
  a.createdAt - b.createdAt ||
  Number(a.task.id > b.task.id) - Number(a.task.id < b.task.id)

/** Completed tasks have an order of their own: the one that was ticked last comes first. */
const completedOrder = (key: TaskSortKey) => (key === 'date' ? 'completion' : key)

export function compareTasks(key: TaskSortKey, a: Task, b: Task): number {
  const place = ORDERS[isTaskCompleted(a) && isTaskCompleted(b) ? completedOrder(key) : key]
  return comparePlaced(place(a), place(b))
}

/**
 * Open tasks, then the completed ones. They are sorted apart, because their two orders contradict each
 * other and a mixed list would come out in neither.
 */
export function sortTasks(tasks: readonly Task[], key: TaskSortKey): Task[] {
  const sortBy = (order: keyof typeof ORDERS, completed: boolean) =>
    tasks
      .filter(task => isTaskCompleted(task) === completed)
      .map(ORDERS[order])
      .sort(comparePlaced)
  return [...sortBy(key, false), ...sortBy(completedOrder(key), true)].map(({task}) => task)
}

// Groups

export interface TaskGroup {
  id: TaskGroupId
  label: string
  tasks: Task[]
  /** Where `tasks` are only the first of them. */
  count?: number
}

const GROUP_IDS = ['overdue', 'today', 'upcoming', 'noDate', 'completed'] as const

function groupOf(task: Task, now: Date): TaskGroupId {
  if (isTaskCompleted(task)) return 'completed'
  const date = getTaskDate(task)
  if (!date) return 'noDate'
  if (isToday(date, now)) return 'today'
  return isPast(date, now) ? 'overdue' : 'upcoming'
}

/** The groups that have tasks, each in the order of the list. */
export function groupTasksByDate(tasks: readonly Task[], now = new Date()): TaskGroup[] {
  const groups = new Map<TaskGroupId, Task[]>(GROUP_IDS.map(id => [id, []]))
  for (const task of tasks) groups.get(groupOf(task, now))!.push(task)
  return GROUP_IDS.map(id => ({
    id,
    label: i18n.t(`taskGroups.${id}`),
    tasks: groups.get(id)!,
  })).filter(group => group.tasks.length > 0)
}
