import {toLocalDateInput} from '@/i18n/dates'
import type {CalendarEvent, Task, TodayPlan} from '../types'
import {isRecord} from '@/auth/api/errors'
import {filterRecordsWithId, uniqueById} from '../model/lists'
import {coerceRecords} from './coerceRecords'
import {isEventSeriesOccurrence, isTaskSeriesOccurrence} from '../recurrence/rules'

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

/** Returns the events of the service's overview if the event list is empty. */
export function withOverviewEvents(events: CalendarEvent[], overview: unknown): CalendarEvent[] {
  if (events.length > 0 || !isRecord(overview) || !isRecord(overview.events)) return events
  const {eventToday, eventUpcoming} = overview.events
  const others = [eventToday, eventUpcoming].flatMap(list =>
    coerceRecords<CalendarEvent>('event', list),
  )
  // Generated occurrences have their own list.
  return uniqueById(others).filter(
    event => event.isVirtual === false || !isEventSeriesOccurrence(event),
  )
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
