import {isDeepEqual} from '@/data/model/lists'
import {type ListsBefore, rebaseLists} from '@/data/recurrence/rebaseLists'
import type {RecordWithReminders} from '@/data/recurrence/reminderTimes'

/** They say which record is meant. */
const IDENTITY = ['id', 'seriesId', 'occurrenceAt', 'isVirtual']

/**
 * Of a saved record only what the user has changed in its editor: the rest is what the form was filled
 * with, and somebody may have changed it since.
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

/** The fields of a payload that hold what differs between two contents of a form. */
export function listChangedFields<Content extends object, Field extends string>(
  before: Content,
  after: Content,
  fieldsOf: Record<keyof Content, readonly Field[]>,
): Field[] {
  const parts = Object.keys(fieldsOf) as (keyof Content)[]
  const changed = parts.filter(part => !isDeepEqual(before[part], after[part]))
  return [...new Set(changed.flatMap(part => fieldsOf[part]))]
}

/** The payload of a saved record, whose lists somebody may have changed while its form was open. */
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
