import {isDeepEqual} from '@/data/model/lists'
import {type ListsBefore, rebaseLists} from '@/data/recurrence/rebaseLists'
import type {RecordWithReminders} from '@/data/recurrence/reminderTimes'

/** Fields that are always sent, because they identify the record. */
const IDENTITY = ['id', 'seriesId', 'occurrenceAt', 'isVirtual']

/**
 * Returns only the fields that the user changed. Sending the others would overwrite what somebody else has
 * changed since the form was filled.
 */
export const pickChangedFields = <Fields extends object>(
  fields: Fields,
  changes: readonly string[] | undefined,
): Partial<Fields> =>
  changes
    ? (Object.fromEntries(
        Object.entries(fields).filter(
          ([name]) => IDENTITY.includes(name) || changes.includes(name),
        ),
      ) as Partial<Fields>)
    : fields

/** Lists the payload fields whose values differ between two states of a form. */
export function listChangedFields<Content extends object, Field extends string>(
  before: Content,
  after: Content,
  fieldsOf: Record<keyof Content, readonly Field[]>,
): Field[] {
  const parts = Object.keys(fieldsOf) as (keyof Content)[]
  const changed = parts.filter(part => !isDeepEqual(before[part], after[part]))
  return [...new Set(changed.flatMap(part => fieldsOf[part]))]
}

/**
 * Applies the user's changes of reminders and attendees to the record's current lists, which others may
 * have changed while the form was open.
 */
export function rebasePayloadLists<Payload extends {changes?: readonly string[]}>(
  kind: 'task' | 'event',
  payload: Payload,
  before: ListsBefore,
  current: RecordWithReminders | null | undefined,
): Payload {
  if (!current) return payload
  const fields = pickChangedFields(payload, payload.changes)
  const {reminders, attendees} = rebaseLists(kind, fields, before, current) as ListsBefore
  return {...payload, ...(reminders && {reminders}), ...(attendees && {attendees})}
}
