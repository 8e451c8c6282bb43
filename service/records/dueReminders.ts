/** Sends notifications for due reminders. */
import {getSettings} from '../accounts/profile'
import {notify} from '../notifications'
import type {ServiceModule, ServiceContext} from '../types'
import {hasPermission} from './access'
import {contextForUser} from './contextForUser'
import {planReminders, reminderPlanSchema} from './reminderPlan'
import {type Fields, findOccurrence, findRecord, type StoredRecord} from './table'
import {toTimestamp, parseClockTime, MINUTE} from './time'
import {getOccurrenceTimes} from './recordSerializers'

/** If the service was stopped for longer, the reminder is skipped as outdated. */
const MAX_DELAY_MS = 5 * MINUTE

const texts = {
  ru: {task: 'Задача', event: 'Событие'},
  en: {task: 'Task', event: 'Event'},
  es: {task: 'Tarea', event: 'Evento'},
}

/** Returns the text of a reminder, for example "Task: 24 Dec, 10:00", or without the time for an all-day record. */
function describeDueRecord(
  {locale, timeZone}: ServiceContext,
  type: 'task' | 'event',
  fields: Fields,
) {
  const {scheduledAt, deadline, start, date} = fields
  const isWholeDay =
    type === 'task'
      ? !(scheduledAt ? fields.scheduledHasTime : fields.deadlineHasTime)
      : fields.allDay === true
  const begins =
    scheduledAt ?? deadline ?? (isWholeDay || parseClockTime(start) !== undefined ? date : start)
  const time = typeof begins === 'string' ? toTimestamp(timeZone, begins) : NaN
  if (Number.isNaN(time)) return texts[locale][type]
  const when = new Intl.DateTimeFormat(locale, {
    day: 'numeric',
    month: 'short',
    ...(!isWholeDay && {hour: '2-digit', minute: '2-digit', hourCycle: 'h23'}),
    timeZone,
  })
  return `${texts[locale][type]}: ${when.format(time)}`
}

/** Returns the assignee, or else the owner and the attendees, if they can see the record. */
function getReminderRecipients({db}: ServiceContext, record: StoredRecord): string[] {
  const {ownerId, fields} = record
  const canSee = (userId: unknown): userId is string =>
    typeof userId === 'string' && hasPermission({db, userId}, 'see', record)
  if (canSee(fields.assigneeId)) return [fields.assigneeId]
  return [...new Set([ownerId, ...((fields.attendees ?? []) as unknown[])])].filter(canSee)
}

function notifyRecipients(
  context: ServiceContext,
  record: StoredRecord,
  occurrence: string | null,
) {
  const type = record.kind.startsWith('task') ? 'task' : 'event'
  const times =
    occurrence === null
      ? {}
      : type === 'task'
        ? {scheduledAt: occurrence}
        : getOccurrenceTimes(record, occurrence)
  for (const userId of getReminderRecipients(context, record)) {
    const settings = getSettings(context.db, userId)
    const isEnabled =
      settings.notificationsEnabled &&
      settings[type === 'task' ? 'deadlineNotificationsEnabled' : 'calendarNotificationsEnabled']
    if (!isEnabled) continue
    const recipientContext = contextForUser(context, userId)
    notify(recipientContext, userId, {
      type: 'reminder',
      title: String(record.fields.title),
      message: describeDueRecord(recipientContext, type, {...record.fields, ...times}),
      sourceType: type,
      // The app's ID for an occurrence without a record of its own.
      sourceId: occurrence === null ? record.id : `virtual:${record.id}:${occurrence}`,
    })
  }
}

function processDueReminder(
  context: ServiceContext,
  {kind, recordId, dueAt, occurrence}: Record<string, unknown>,
) {
  const {db, now} = context
  db.prepare('DELETE FROM planned_reminders WHERE kind = ? AND recordId = ? AND dueAt = ?').run(
    kind as string,
    recordId as string,
    dueAt as number,
  )
  const record = findRecord(db, kind as StoredRecord['kind'], recordId as string)
  if (!record || record.deletedAt !== null || record.fields.completedAt) return
  const occurrenceAt = occurrence as string | null
  // A changed occurrence has a record with reminders of its own.
  const hasOwnRecord =
    occurrenceAt !== null && findOccurrence(db, record.id, occurrenceAt) !== undefined
  if (now() - Number(dueAt) <= MAX_DELAY_MS && !hasOwnRecord)
    notifyRecipients(context, record, occurrenceAt)
  if (occurrenceAt !== null) planReminders(context, record)
}

export const dueReminders: ServiceModule = {
  schema: reminderPlanSchema,
  routes: [],
  tick: ({db, now}) =>
    db
      .prepare('SELECT * FROM planned_reminders WHERE dueAt <= ? ORDER BY dueAt')
      .all(now())
      .map(due => context => processDueReminder(context, due)),
}
