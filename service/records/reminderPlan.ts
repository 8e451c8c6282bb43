/** The next reminder of each record, stored so that each tick only has to look for due ones. */
import type {ServiceContext} from '../types'
import {listOccurrencesBetween} from './recurrence'
import {type Fields, isSeries, type StoredRecord} from './table'
import {DAY} from './time'
import {getRecurrenceRule, getReminderOffset} from './recordSerializers'

export const reminderPlanSchema = `
  CREATE TABLE IF NOT EXISTS planned_reminders (
    dueAt INTEGER NOT NULL, kind TEXT NOT NULL, recordId TEXT NOT NULL,
    /* The occurrence that the reminder is for, if the record is a series. */
    occurrence TEXT,
    PRIMARY KEY (kind, recordId, dueAt)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS planned_reminders_by_time ON planned_reminders (dueAt);
`

interface PlannedReminder {
  dueAt: number
  occurrence: string | null
}

const remindersOf = ({fields}: StoredRecord) => (fields.reminders ?? []) as Fields[]

/** Returns the next reminder of each kind. The following one is planned when it has been sent. */
function findNextReminders(series: StoredRecord, after: number): PlannedReminder[] {
  return remindersOf(series).flatMap(reminder => {
    const offset = getReminderOffset(reminder)
    const from = after - offset + 1
    const [next] = listOccurrencesBetween(getRecurrenceRule(series), from, from + 366 * DAY)
    return next ? [{dueAt: Date.parse(next) + offset, occurrence: next}] : []
  })
}

/** Replaces the planned reminders of a record. Those already due are kept until they are sent. */
export function planReminders({db, now}: Pick<ServiceContext, 'db' | 'now'>, record: StoredRecord) {
  const {kind, id, deletedAt, fields} = record
  const after = now()
  db.prepare('DELETE FROM planned_reminders WHERE kind = ? AND recordId = ? AND dueAt > ?').run(
    kind,
    id,
    after,
  )
  if (deletedAt !== null || fields.completedAt) return
  const planned = isSeries(kind)
    ? findNextReminders(record, after)
    : remindersOf(record).map(({remindAt}) => ({
        dueAt: Date.parse(String(remindAt)),
        occurrence: null,
      }))
  const plan = db.prepare('INSERT OR IGNORE INTO planned_reminders VALUES (?, ?, ?, ?)')
  for (const {dueAt, occurrence} of planned)
    if (dueAt > after) plan.run(dueAt, kind, id, occurrence)
}
