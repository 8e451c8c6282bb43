import {TaskPriority} from '@/data/types'
import type {TranslationKey} from '@/i18n/i18n'

/** An option of a list. `labelKey` is translated when the option is rendered. */
interface Option<Value extends string> {
  readonly value: Value
  readonly labelKey: TranslationKey
}

// Tabs, sorting and filters

export type TaskTab = 'all' | 'today' | 'upcoming' | 'completed'
export const TASK_TABS: readonly Option<TaskTab>[] = [
  {value: 'all', labelKey: 'taskFilters.tabAll'},
  {value: 'today', labelKey: 'taskFilters.tabToday'},
  {value: 'upcoming', labelKey: 'taskFilters.tabUpcoming'},
  {value: 'completed', labelKey: 'taskFilters.tabCompleted'},
]

export type TaskSortKey = 'date' | 'priority' | 'workspace' | 'created'
export const TASK_SORT_OPTIONS: readonly Option<TaskSortKey>[] = [
  {value: 'date', labelKey: 'taskFilters.sortDate'},
  {value: 'priority', labelKey: 'taskFilters.sortPriority'},
  {value: 'workspace', labelKey: 'taskFilters.sortWorkspace'},
  {value: 'created', labelKey: 'taskFilters.sortCreated'},
]

/** Urgent tasks have no filter of their own. */
type TaskPriorityFilter = Exclude<TaskPriority, 'urgent'>
export const TASK_PRIORITY_FILTER_OPTIONS: readonly (Option<TaskPriorityFilter> & {
  readonly color: string
})[] = [
  {value: 'high', labelKey: 'taskFilters.priorityHigh', color: '#D75C5C'},
  {value: 'medium', labelKey: 'taskFilters.priorityMedium', color: '#D99A2B'},
  {value: 'low', labelKey: 'taskFilters.priorityLow', color: '#5D8A65'},
  {value: 'none', labelKey: 'taskFilters.priorityNone', color: '#C8BCAA'},
]

export type TaskDueFilter = 'today' | 'tomorrow' | 'week' | 'overdue' | 'noDate'
export const TASK_DUE_FILTER_OPTIONS: readonly Option<TaskDueFilter>[] = [
  {value: 'today', labelKey: 'taskFilters.dueToday'},
  {value: 'tomorrow', labelKey: 'taskFilters.dueTomorrow'},
  {value: 'week', labelKey: 'taskFilters.dueWeek'},
  {value: 'overdue', labelKey: 'taskFilters.dueOverdue'},
  {value: 'noDate', labelKey: 'taskFilters.dueNoDate'},
]

type TaskCompletionFilter = 'active' | 'completed'
export const TASK_COMPLETION_FILTER_OPTIONS: readonly Option<TaskCompletionFilter>[] = [
  {value: 'active', labelKey: 'taskFilters.completionActive'},
  {value: 'completed', labelKey: 'taskFilters.completionCompleted'},
]

export interface TaskListFilters {
  workspace: 'all' | 'none'
  priorities: readonly TaskPriorityFilter[]
  due: readonly TaskDueFilter[]
  completion: readonly TaskCompletionFilter[]
  sharedOnly: boolean
}

export const DEFAULT_TASK_LIST_FILTERS: TaskListFilters = {
  workspace: 'all',
  priorities: [],
  due: [],
  completion: [],
  sharedOnly: false,
}

// Groups

export type TaskGroupId = 'overdue' | 'today' | 'upcoming' | 'noDate' | 'completed'

/** How many tasks a group shows before “Show more”. Groups without a limit show all tasks. */
export const TASK_GROUP_LIMITS: Partial<Record<TaskGroupId, number>> = {overdue: 4, upcoming: 7}

// Task rows

export const TASK_CARD_PRIORITY_COLORS: Readonly<Record<TaskPriority, string>> = {
  urgent: '#e74c3c',
  high: '#ff6b6b',
  medium: '#f39c12',
  low: '#95a5a6',
  none: '#d1d5db',
}

/** The task priorities, in the order of the priority popover. */
export const TASK_ROW_PRIORITIES: readonly TaskPriority[] = Object.values(TaskPriority)

/** Estimated sizes in points. A popover is positioned by them until it has been measured. */
export const TASK_POPOVER_SIZES = {
  date: {width: 280, height: 436},
  priority: {width: 280, height: 212},
  workspace: {width: 280, height: 168},
  assignee: {width: 280, height: 268},
} as const

/** Free space between a popover and the window's edges. */
export const POPOVER_SCREEN_MARGIN = 12
/** Free space between a popover and the control that opened it. */
export const POPOVER_ANCHOR_GAP = 8

/** Extra space before the AI action, added to the normal gap. */
export const MOBILE_SWIPE_AI_ACTION_OFFSET = 6
export const MOBILE_SWIPE_DELETE_ONLY_WIDTH = 60
/** How far a swipe to the left must go to open the actions. */
export const MOBILE_SWIPE_ACTIONS_THRESHOLD = 60
/** How far a swipe to the right must go to complete the task. */
export const MOBILE_SWIPE_COMPLETE_THRESHOLD = 100
