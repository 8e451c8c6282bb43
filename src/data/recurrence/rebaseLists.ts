/**
 * Reminders and attendees are sent as whole lists, though several people and devices edit them. So what was
 * added and removed here is applied to the list as it is by the time when it is saved or sent.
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

/** The lists of a record before a change. One that the change leaves alone is missing. */
export type ListsBefore = NonNullable<OutboxItem['listsBefore']>

/** What somebody has chosen. The moment of a reminder "before" follows from the start of its record. */
const getChoice = ({kind, offsetMinutes, remindAt}: Reminder) =>
  kind === 'before' && typeof offsetMinutes === 'number'
    ? [offsetMinutes]
    : [offsetMinutes ?? null, safeDate(remindAt)?.getTime()]

/** There is one reminder of each kind, so each kind is a choice of its own. */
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

/** The change with its lists based on those that `record` has now. */
export function rebaseLists<Change extends object>(
  kind: 'task' | 'event',
  change: Change,
  before: ListsBefore,
  record: RecordWithReminders,
): Change {
  const {reminders, attendees} = change as ListsBefore
  const current = record as ListsBefore
  const from = getReminderBase(kind, record)
  const to = getReminderBase(kind, {...record, ...change})
  // The people of another workspace were chosen for it.
  const isSameWorkspace =
    !changesWorkspace(change) || workspaceIdOf(change) === workspaceIdOf(record)
  // Somebody may have moved the record since they were chosen.
  const chosen = reminders && scheduleReminders(reminders, to)
  // Records without reminders can come without the list.
  return {
    ...change,
    ...(chosen && {
      reminders: current.reminders
        ? mergeReminders(moveReminders(current.reminders, from, to), before.reminders ?? [], chosen)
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

/** The lists from before both of two changes that become one. */
export function mergeListsBefore(
  earlier: QueuedLists,
  later: QueuedLists,
): ListsBefore | undefined {
  function getBefore<Item>(name: keyof ListsBefore, merge: Merge<Item>) {
    const [first = [], second = []] = [earlier.listsBefore?.[name], later.listsBefore?.[name]]
    const between = earlier.payload?.[name]
    if (!later.payload?.[name]) return earlier.listsBefore?.[name]
    if (!between) return second
    // The second list may hold news from after the first change, so only that change is undone.
    return merge(second as Item[], between as Item[], first as Item[])
  }
  const reminders = getBefore('reminders', mergeReminders) as ListsBefore['reminders']
  const attendees = getBefore('attendees', mergeAttendees) as ListsBefore['attendees']
  return reminders || attendees ? {reminders, attendees} : undefined
}

/** What a queued change of these lists has to know of the record; undefined when it changes neither. */
export function getListsBefore(change: object, record: object): ListsBefore | undefined {
  const {reminders, attendees} = change as ListsBefore
  const before = record as ListsBefore
  return reminders || attendees
    ? {
        ...(reminders && {reminders: before.reminders ?? []}),
        ...(attendees && {attendees: before.attendees ?? []}),
      }
    : undefined
}
