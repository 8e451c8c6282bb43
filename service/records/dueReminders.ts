/** Tells people of what they wanted to be reminded of, when its time comes. */
import {settingsOf} from '../profile'
import {notify} from '../notifications'
import type {Family, Tools} from '../types'
import {onBehalfOf} from './onBehalfOf'
import {planReminders, reminderPlanSchema} from './reminderPlan'
import {type Fields, findOccurrence, findRecord, type StoredRecord} from './table'
import {clockTime, MINUTE} from './time'
import {occurrenceTimes} from './views'

/** After a longer sleep of the service a reminder would only confuse. */
const LATE_AT_MOST_MS = 5 * MINUTE

const texts = {
  ru: {task: 'Задача', event: 'Событие'},
  en: {task: 'Task', event: 'Event'},
  es: {task: 'Tarea', event: 'Evento'},
}

/** "Task: 24 Dec, 10:00", or without the hour for a whole day. */
function whatAndWhen({locale, timeZone}: Tools, type: 'task' | 'event', fields: Fields) {
  const {scheduledAt, deadline, start, date} = fields
  const isWholeDay =
    type === 'task'
      ? !(scheduledAt ? fields.scheduledHasTime : fields.deadlineHasTime)
      : fields.allDay === true
  const begins =
    scheduledAt ?? deadline ?? (isWholeDay || clockTime(start) !== undefined ? date : start)
  const time = Date.parse(String(begins))
  if (Number.isNaN(time)) return texts[locale][type]
  const when = new Intl.DateTimeFormat(locale, {
    day: 'numeric',
    month: 'short',
    ...(!isWholeDay && {hour: '2-digit', minute: '2-digit', hourCycle: 'h23'}),
    timeZone,
  })
  return `${texts[locale][type]}: ${when.format(time)}`
}

/** Whoever has to do it or takes part. */
function peopleOf({ownerId, fields}: StoredRecord): string[] {
  if (typeof fields.assigneeId === 'string') return [fields.assigneeId]
  return [...new Set([ownerId, ...((fields.attendees ?? []) as string[])])]
}

function remind(tools: Tools, record: StoredRecord, occurrence: string | null) {
  const type = record.kind.startsWith('task') ? 'task' : 'event'
  const times =
    occurrence === null
      ? {}
      : type === 'task'
        ? {scheduledAt: occurrence}
        : occurrenceTimes(record, occurrence)
  for (const userId of peopleOf(record)) {
    const settings = settingsOf(tools.db, userId)
    const isWanted =
      settings.notificationsEnabled !== false &&
      settings[type === 'task' ? 'deadlineNotificationsEnabled' : 'calendarNotificationsEnabled']
    if (!isWanted) continue
    const theirs = onBehalfOf(tools, userId)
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

function tellDue(tools: Tools) {
  const {db, now} = tools
  const due = db
    .prepare('SELECT * FROM planned_reminders WHERE dueAt <= ? ORDER BY dueAt')
    .all(now())
  for (const {kind, recordId, dueAt, occurrence} of due) {
    db.prepare('DELETE FROM planned_reminders WHERE kind = ? AND recordId = ? AND dueAt = ?').run(
      kind!,
      recordId!,
      dueAt!,
    )
    const record = findRecord(db, kind as StoredRecord['kind'], recordId as string)
    if (!record || record.deletedAt !== null || record.fields.completedAt) continue
    const turn = occurrence as string | null
    // A changed occurrence reminds by itself.
    const isApart = turn !== null && findOccurrence(db, record.id, turn) !== undefined
    if (now() - Number(dueAt) <= LATE_AT_MOST_MS && !isApart) remind(tools, record, turn)
    if (turn !== null) planReminders(tools, record)
  }
}

export const dueReminders: Family = {schema: reminderPlanSchema, routes: [], tick: tellDue}
