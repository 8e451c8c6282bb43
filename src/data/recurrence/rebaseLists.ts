/**
 * Requests replace the whole list of reminders or attendees, but several people and devices edit it. So only
 * the user's additions and removals are merged into the current list.
 */
import {safeDate} from '@/i18n/dates'
import {isDeepEqual} from '../model/lists'
import type {OutboxItem, Reminder} from '../types'
import {changesWorkspace, workspaceIdOf} from '../model/recordWorkspace'
import {
  getReminderBase,
  moveReminders,
  type RecordWithReminders,
  scheduleReminders,
} from './reminderTimes'

/** The record's lists before a change. A list that the change doesn't contain is undefined. */
export type ListsBefore = NonNullable<OutboxItem['listsBefore']>

/**
 * Returns the fields that the user chose. For a "before" reminder the time is derived from the record's
 * start, so it isn't compared.
 */
const getChoice = ({kind, offsetMinutes, remindAt}: Reminder) =>
  kind === 'before' && typeof offsetMinutes === 'number'
    ? [offsetMinutes]
    : [offsetMinutes ?? null, safeDate(remindAt)?.getTime()]

/** Merges by kind, because a record has at most one reminder of each kind. */
export function mergeReminders(
  current: readonly Reminder[],
  before: readonly Reminder[],
  after: readonly Reminder[],
): Reminder[] {
  const choicesOf = (list: readonly Reminder[], kind: Reminder['kind']) =>
    list.filter(one => one.kind === kind).map(getChoice)
  const isChosenHere = ({kind}: Reminder) =>
    !isDeepEqual(choicesOf(before, kind), choicesOf(after, kind))
  return [...current.filter(one => !isChosenHere(one)), ...after.filter(isChosenHere)]
}

export const mergeAttendees = (
  current: readonly string[],
  before: readonly string[],
  after: readonly string[],
): string[] => [
  ...current.filter(id => after.includes(id) || !before.includes(id)),
  ...after.filter(id => !before.includes(id) && !current.includes(id)),
]

/** Returns the change with its lists merged into the current lists of `record`. */
export function rebaseLists<Change extends object>(
  kind: 'task' | 'event',
  change: Change,
  before: ListsBefore,
  record: RecordWithReminders,
): Change {
  const {reminders, attendees} = change as ListsBefore
  const current = record as ListsBefore
  const previousBase = getReminderBase(kind, record)
  const nextBase = getReminderBase(kind, {...record, ...change})
  // Attendees chosen for another workspace replace the list instead.
  const isSameWorkspace =
    !changesWorkspace(change) || workspaceIdOf(change) === workspaceIdOf(record)
  // The record may have been moved since, so the reminder times are recomputed.
  const chosen = reminders && scheduleReminders(reminders, nextBase)
  // The service can omit the list when a record has no reminders.
  return {
    ...change,
    ...(chosen && {
      reminders: current.reminders
        ? mergeReminders(
            moveReminders(current.reminders, previousBase, nextBase),
            before.reminders ?? [],
            chosen,
          )
        : chosen,
    }),
    ...(attendees &&
      current.attendees &&
      isSameWorkspace && {
        attendees: mergeAttendees(current.attendees, before.attendees ?? [], attendees),
      }),
  }
}

type Merge<Item> = (
  current: readonly Item[],
  before: readonly Item[],
  after: readonly Item[],
) => Item[]
type QueuedLists = Pick<OutboxItem, 'listsBefore' | 'payload'>

/** Returns the lists before two queued changes that are merged into one. */
export function mergeListsBefore(
  earlier: QueuedLists,
  later: QueuedLists,
): ListsBefore | undefined {
  function getBefore<Item>(name: keyof ListsBefore, merge: Merge<Item>) {
    const [first = [], second = []] = [earlier.listsBefore?.[name], later.listsBefore?.[name]]
    const firstResult = earlier.payload?.[name]
    if (!later.payload?.[name]) return earlier.listsBefore?.[name]
    if (!firstResult) return second
    // The second list may contain remote changes made after the first edit, so only the first edit is undone.
    return merge(second as Item[], firstResult as Item[], first as Item[])
  }
  const reminders = getBefore('reminders', mergeReminders) as ListsBefore['reminders']
  const attendees = getBefore('attendees', mergeAttendees) as ListsBefore['attendees']
  return reminders || attendees ? {reminders, attendees} : undefined
}

/**
 * Returns the record's reminders and attendees from before the change, as far as the change replaces them. Undefined
 * when it replaces neither.
 */
export function getPreviousRemindersAndAttendees(
  change: object,
  record: object,
): ListsBefore | undefined {
  const {reminders, attendees} = change as ListsBefore
  const before = record as ListsBefore
  return reminders || attendees
    ? {
        ...(reminders && {reminders: before.reminders ?? []}),
        ...(attendees && {attendees: before.attendees ?? []}),
      }
    : undefined
}
