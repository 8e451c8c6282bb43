/** The day at a glance: what is late, due and coming, and the plan that the user made for it. */
import type {Context, Family, Tools} from '../types'
import {bodyOf} from '../wire'
import {listEvents} from './events'
import {refusal} from './refusals'
import {listOccurrences} from './series'
import type {Fields} from './table'
import {listTasks} from './tasks'
import {addDays, DAY, dayIn, isLocalDay, localDay, startOfDay} from './time'

const DAYS_BACK = 180
const DAYS_COVERED = 366

/** Stored occurrences stand in both lists. */
function together(records: readonly Fields[], occurrences: readonly Fields[]) {
  const known = new Set(records.map(({id}) => id))
  return [...records, ...occurrences.filter(({id}) => !known.has(id))]
}

export function todayOverview(tools: Tools, today: string) {
  const {timeZone} = tools
  const from = startOfDay(timeZone, addDays(today, -DAYS_BACK))
  const window = {from, to: from + DAYS_COVERED * DAY - 1}
  const dayOfRecord = (value: unknown) => (typeof value === 'string' ? dayIn(timeZone, value) : '')

  const events = together(
    listEvents(tools, window.from, window.to),
    listOccurrences(tools, 'event', window),
  ).map(event => ({event, day: dayOfRecord(event.date)}))
  const tasks = together(listTasks(tools), listOccurrences(tools, 'task', window)).map(task => ({
    task,
    day: dayOfRecord(task.scheduledAt ?? task.deadline),
    isOpen: task.status !== 'completed',
  }))
  const tasksWhere = (fits: (entry: (typeof tasks)[number]) => boolean) =>
    tasks.filter(fits).map(({task}) => task)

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

export function todayPlan({db, userId}: Pick<Tools, 'db' | 'userId'>, day: string) {
  const row = db
    .prepare('SELECT id, plan FROM day_plans WHERE userId = ? AND day = ?')
    .get(userId, day)
  return row ? {...(JSON.parse(row.plan as string) as Fields), id: row.id} : null
}

function dayFrom({request, timeZone, now}: Context) {
  const day = request.query.get('date')?.slice(0, 10) ?? ''
  return isLocalDay(day) ? day : localDay(timeZone, now())
}

export const overview: Family = {
  schema: `
    CREATE TABLE IF NOT EXISTS day_plans (
      id TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      day TEXT NOT NULL, plan TEXT NOT NULL,
      UNIQUE (userId, day)
    );
  `,
  routes: [
    {
      method: 'GET',
      path: '/workspaces/overview/today',
      handle: context => todayOverview(context, dayFrom(context)),
    },
    {
      method: 'GET',
      path: '/ai-plan',
      handle: context => ({plan: todayPlan(context, dayFrom(context))}),
    },
    {
      method: 'POST',
      path: '/ai-plan',
      handle(context) {
        const {db, userId, newId} = context
        const plan = bodyOf(context.request.body)
        if (typeof plan.date !== 'string' || !isLocalDay(plan.date)) {
          throw refusal(context, 400, 'invalid', 'date')
        }
        db.prepare(
          'INSERT OR REPLACE INTO day_plans (id, userId, day, plan) VALUES (?, ?, ?, ?)',
        ).run(newId(), userId, plan.date, JSON.stringify(plan))
        return todayPlan(context, plan.date)
      },
    },
    {
      method: 'DELETE',
      path: '/ai-plan/:id',
      handle: ({db, userId, params}) =>
        void db
          .prepare('DELETE FROM day_plans WHERE id = ? AND userId = ?')
          .run(params.id!, userId),
    },
  ],
}
