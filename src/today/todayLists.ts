import {buildCalendarItems, type CalendarEventItem} from '@/data/calendar/items'
import type {DataValues} from '@/data/context'
import type {CalendarEvent, Task, TodayPlan, Workspace} from '@/data/types'
import {isSameDay, safeDate} from '@/i18n/dates'
import {isOnboardingTask} from '@/onboarding/isOnboardingTask'
import {getTaskDate, isTaskCompleted} from '@/tasks/listLogic'
import {getEventDay, isEventOn} from './todayTimeline'

/** Selects the tasks and events of today and of the following days. */

type Records = Pick<DataValues, 'tasks' | 'events'>

export interface TodayRecords {
  events: CalendarEvent[]
  overdueTasks: Task[]
  todayTasks: Task[]
}

const isShown = (task: Task) => !isOnboardingTask(task)

/** Returns the open tasks whose date satisfies `isWanted`, and such subtasks of other open tasks. */
const openTasks = (tasks: readonly Task[], isWanted: (day: Date) => boolean): Task[] =>
  tasks.flatMap(task => {
    if (isTaskCompleted(task)) return []
    const day = getTaskDate(task)
    const isListed = day !== null && isWanted(day) && isShown(task)
    return isListed ? task : openTasks(task.subtasks ?? [], isWanted)
  })

export const getTodayRecords = ({tasks, events}: Records, today: Date): TodayRecords => ({
  events: events.filter(event => isEventOn(event, today)),
  overdueTasks: openTasks(tasks, day => day < today),
  todayTasks: openTasks(tasks, day => isSameDay(day, today)),
})

const isCurrent = (event: CalendarEvent, today: Date) => {
  const day = getEventDay(event)
  return day === null || day >= today || isEventOn(event, today)
}

/** Selects day by day, because a subtask can be due on another day than its task. */
export const getUpcomingTasks = (tasks: readonly Task[], days: readonly Date[]): Task[] =>
  days.flatMap(day => openTasks(tasks, date => isSameDay(date, day)))

/** Returns the card data of events by event ID. */
export function getEventItems(
  events: readonly CalendarEvent[],
  workspaces: readonly Workspace[],
): ReadonlyMap<string, CalendarEventItem> {
  const items = buildCalendarItems({events, tasks: [], workspaces})
  return new Map(items.flatMap(item => (item.source === 'event' ? [[item.sourceId, item]] : [])))
}

/** Ignores yesterday's plan, which the device may still have stored. */
export function getPlanIfCurrent(plan: TodayPlan | null, today: Date): TodayPlan | null {
  const day = safeDate(plan?.date)
  return day && !isSameDay(day, today) ? null : plan
}

// Input for the AI

/** Includes tutorial tasks, because a new user has no others. */
export const canPlanDay = ({tasks, events}: Records, today: Date) =>
  tasks.some(task => !isTaskCompleted(task)) || events.some(event => isCurrent(event, today))

export const canSuggestNextSteps = ({tasks, events}: Records) =>
  events.length > 0 || tasks.some(isShown)
