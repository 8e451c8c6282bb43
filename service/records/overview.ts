/** The overview of a day: overdue, due and upcoming records. */
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {listEvents} from './events'
import {listOccurrences} from './series'
import type {Fields} from './table'
import {listTasks} from './tasks'
import {addDays, DAY, getLocalDate, isLocalDate, instantToLocalDate, getStartOfDay} from './time'

const DAYS_BACK = 180
const DAYS_COVERED = 366

/** Merges records and occurrences. Occurrences with a record of their own are in both lists. */
function mergeOccurrences(records: readonly Fields[], occurrences: readonly Fields[]) {
  const recordIds = new Set(records.map(({id}) => id))
  return [...records, ...occurrences.filter(({id}) => !recordIds.has(id))]
}

export function todayOverview(context: ServiceContext, today: string) {
  const {timeZone} = context
  const from = getStartOfDay(timeZone, addDays(today, -DAYS_BACK))
  const window = {from, to: from + DAYS_COVERED * DAY - 1}
  const dayOfRecord = (value: unknown) =>
    typeof value === 'string' ? getLocalDate(timeZone, value) : ''

  const events = mergeOccurrences(
    listEvents(context, window.from, window.to),
    listOccurrences(context, 'event', window),
  ).map(event => ({event, day: dayOfRecord(event.date)}))
  const tasks = mergeOccurrences(listTasks(context), listOccurrences(context, 'task', window)).map(
    task => ({
      task,
      day: dayOfRecord(task.scheduledAt ?? task.deadline),
      isOpen: task.status !== 'completed',
    }),
  )
  const tasksWhere = (matches: (entry: (typeof tasks)[number]) => boolean) =>
    tasks.filter(matches).map(({task}) => task)

  return {
    events: {
      eventToday: events.filter(({day}) => day === today).map(({event}) => event),
      eventUpcoming: events.filter(({day}) => day > today).map(({event}) => event),
    },
    tasks: {
      overdue: tasksWhere(({day, isOpen}) => isOpen && day !== '' && day < today),
      dueToday: tasksWhere(
        ({task, day, isOpen}) => isOpen && (task.status === 'today' || day === today),
      ),
      upcoming: tasksWhere(({task}) => task.status === 'upcoming'),
    },
  }
}

/** Returns the requested date, or today. */
export function parseRequestedDate({request, timeZone, now}: RequestContext) {
  const day = request.query.get('date')?.slice(0, 10) ?? ''
  return isLocalDate(day) ? day : instantToLocalDate(timeZone, now())
}

export const overview: ServiceModule = {
  routes: [
    {
      method: 'GET',
      path: '/workspaces/overview/today',
      handle: context => todayOverview(context, parseRequestedDate(context)),
    },
  ],
}
