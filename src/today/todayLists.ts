import {buildCalendarItems, type CalendarEventItem} from '@/data/calendar/items'
import type {DataValues} from '@/data/context'
import {mergeEventsWithOccurrences} from '@/data/recurrence/events'
import {mergeTasksWithOccurrences} from '@/data/recurrence/tasks'
import type {CalendarEvent, Task, TodayPlan, Workspace} from '@/data/types'
import {isSameDay, safeDate} from '@/i18n/dates'
import {isOnboardingTask} from '@/onboarding/isOnboardingTask'
import {getTaskDate, isTaskCompleted} from '@/tasks/listLogic'
import {getEventDay, isEventOn} from './todayTimeline'

/** Selects the tasks and events of today and of the following days. */

type Records = Pick<DataValues, 'tasks' | 'events' | 'todayOverview'>

export interface TodayRecords {
  events: CalendarEvent[]
  overdueTasks: Task[]
  todayTasks: Task[]
}

const isShown = (task: Task) => !isOnboardingTask(task)

/** Returns the overview's events as long as the store has none. */
function listEvents({events, todayOverview}: Omit<Records, 'tasks'>): readonly CalendarEvent[] {
  if (events.length > 0) return events
  const {eventToday, eventUpcoming = []} = todayOverview.events
  return mergeEventsWithOccurrences(eventToday, eventUpcoming)
}

/** Adds tasks that only the service's overview contains; otherwise the stored copy is used. */
const withStored = (listed: readonly Task[], stored: readonly Task[]) =>
  mergeTasksWithOccurrences(listed.filter(isShown), stored)

/** Returns the open tasks whose date satisfies `isWanted`. */
const openTasks = (tasks: readonly Task[], isWanted: (day: Date) => boolean) =>
  tasks.filter(task => {
    const day = getTaskDate(task)
    return day !== null && isWanted(day) && !isTaskCompleted(task) && isShown(task)
  })

export function getTodayRecords(records: Records, today: Date): TodayRecords {
  const {tasks, todayOverview} = records
  return {
    events: listEvents(records).filter(event => isEventOn(event, today)),
    overdueTasks: withStored(
      todayOverview.tasks.overdue,
      openTasks(tasks, day => day < today),
    ),
    todayTasks: withStored(
      todayOverview.tasks.dueToday,
      openTasks(tasks, day => isSameDay(day, today)),
    ),
  }
}

const isCurrent = (event: CalendarEvent, today: Date) => {
  const day = getEventDay(event)
  return day === null || day >= today || isEventOn(event, today)
}

/** Returns the events and tasks from today on. */
export function getUpcomingRecords(
  records: Records,
  today: Date,
): {events: CalendarEvent[]; tasks: Task[]} {
  const {dueToday, upcoming} = records.todayOverview.tasks
  return {
    events: listEvents(records).filter(event => isCurrent(event, today)),
    tasks: withStored(
      [...dueToday, ...upcoming],
      openTasks(records.tasks, day => day >= today),
    ),
  }
}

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
export const canPlanDay = ({tasks, events}: Omit<Records, 'todayOverview'>, today: Date) =>
  tasks.some(task => !isTaskCompleted(task)) || events.some(event => isCurrent(event, today))

export const canSuggestNextSteps = ({tasks, events}: Omit<Records, 'todayOverview'>) =>
  events.length > 0 || tasks.some(isShown)
