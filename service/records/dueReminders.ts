/** Tells people of what they wanted to be reminded of, when its time comes. */
import {settingsOf} from '../accounts/profile'
import {notify} from '../notifications'
import type {ServiceModule, ServiceContext} from '../types'
import {hasPermission} from './access'
import {contextForUser} from './contextForUser'
import {planReminders, reminderPlanSchema} from './reminderPlan'
import {type Fields, findOccurrence, findRecord, type StoredRecord} from './table'
import {beginningIn, clockTime, MINUTE} from './time'
import {occurrenceTimes} from './recordSerializers'

/** After a longer sleep of the service a reminder would only confuse. */
const LATE_AT_MOST_MS = 5 * MINUTE

const texts = {
  ru: {task: 'Задача', event: 'Событие'},
  en: {task: 'Task', event: 'Event'},
  es: {task: 'Tarea', event: 'Evento'},
}

/** "Task: 24 Dec, 10:00", or without the hour for a whole day. */
function whatAndWhen({locale, timeZone}: ServiceContext, type: 'task' | 'event', fields: Fields) {
  const {scheduledAt, deadline, start, date} = fields
  const isWholeDay =
    type === 'task'
      ? !(scheduledAt ? fields.scheduledHasTime : fields.deadlineHasTime)
      : fields.allDay === true
  const begins =
    scheduledAt ?? deadline ?? (isWholeDay || clockTime(start) !== undefined ? date : start)
  const time = typeof begins === 'string' ? beginningIn(timeZone, begins) : NaN
  if (Number.isNaN(time)) return texts[locale][type]
  const when = new Intl.DateTimeFormat(locale, {
    day: 'numeric',
    month: 'short',
    ...(!isWholeDay && {hour: '2-digit', minute: '2-digit', hourCycle: 'h23'}),
    timeZone,
  })
  return `${texts[locale][type]}: ${when.format(time)}`
}

/** Whoever has to do it or takes part, as long as they see it. */
function getReminderRecipients({db}: ServiceContext, record: StoredRecord): string[] {
  const {ownerId, fields} = record
  const isThere = (userId: unknown): userId is string =>
    typeof userId === 'string' && hasPermission({db, userId}, 'see', record)
  if (isThere(fields.assigneeId)) return [fields.assigneeId]
  return [...new Set([ownerId, ...((fields.attendees ?? []) as unknown[])])].filter(isThere)
}

function remind(tools: ServiceContext, record: StoredRecord, occurrence: string | null) {
  const type = record.kind.startsWith('task') ? 'task' : 'event'
  const times =
    occurrence === null
      ? {}
      : type === 'task'
        ? {scheduledAt: occurrence}
        : occurrenceTimes(record, occurrence)
  for (const userId of getReminderRecipients(tools, record)) {
    const settings = settingsOf(tools.db, userId)
    const isWanted =
      settings.notificationsEnabled &&
      settings[type === 'task' ? 'deadlineNotificationsEnabled' : 'calendarNotificationsEnabled']
    if (!isWanted) continue
    const theirs = contextForUser(tools, userId)
    notify(theirs, userId, {
      type: 'reminder',
      title: String(record.fields.title),
      message: whatAndWhen(theirs, type, {...record.fields, ...times}),
      sourceType: type,
      // As the app names an occurrence that has no record of its own.
      sourceId: occurrence === null ? record.id : `virtual:${record.id}:${occurrence}`,
    })
  }
}

function processDueReminder(
  tools: ServiceContext,
  {kind, recordId, dueAt, occurrence}: Record<string, unknown>,
) {
  const {db, now} = tools
  db.prepare('DELETE FROM planned_reminders WHERE kind = ? AND recordId = ? AND dueAt = ?').run(
    kind as string,
    recordId as string,
    dueAt as number,
  )
  const record = findRecord(db, kind as StoredRecord['kind'], recordId as string)
  if (!record || record.deletedAt !== null || record.fields.completedAt) return
  const turn = occurrence as string | null
  // A changed occurrence reminds by itself.
  const isApart = turn !== null && findOccurrence(db, record.id, turn) !== undefined
  if (now() - Number(dueAt) <= LATE_AT_MOST_MS && !isApart) remind(tools, record, turn)
  if (turn !== null) planReminders(tools, record)
}

export const dueReminders: ServiceModule = {
  schema: reminderPlanSchema,
  routes: [],
  tick: ({db, now}) =>
    db
      .prepare('SELECT * FROM planned_reminders WHERE dueAt <= ? ORDER BY dueAt')
      .all(now())
      .map(due => tools => processDueReminder(tools, due)),
}
