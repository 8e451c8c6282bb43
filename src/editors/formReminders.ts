import {moveReminders, type ReminderBase} from '@/data/recurrence/reminderTimes'
import {getRelativeTargetDate, type ReminderKind} from './pickers/reminderRules'
import type {Reminder} from './types'

/** What a form knows of its record's reminders. */
export interface FormReminders {
  reminders: Reminder[]
  /** The reminders that the record is stored with have been read. */
  areStoredRemindersKnown: boolean
  /** The user decided on these, so that what is read later must not touch them. */
  chosenReminderKinds: readonly ReminderKind[]
}

export const REMINDER_FIELDS = [
  'reminders',
  'areStoredRemindersKnown',
  'chosenReminderKinds',
] as const satisfies (keyof FormReminders)[]

export const REMINDER_KINDS: readonly ReminderKind[] = ['before', 'after', 'absolute']

const isReminder = (value: unknown): value is Reminder =>
  typeof value === 'object' &&
  value !== null &&
  REMINDER_KINDS.includes((value as Partial<Reminder>).kind as ReminderKind)

export const readReminders = (value: unknown): Reminder[] =>
  Array.isArray(value) ? value.filter(isReminder) : []

const ofKind = (reminders: readonly Reminder[], kind: ReminderKind) =>
  reminders.find(reminder => reminder.kind === kind)

export const chooseReminders = <Form extends FormReminders>(
  form: Form,
  reminders: Reminder[],
): Form => ({
  ...form,
  reminders,
  chosenReminderKinds: REMINDER_KINDS.filter(
    kind =>
      form.chosenReminderKinds.includes(kind) ||
      ofKind(form.reminders, kind) !== ofKind(reminders, kind),
  ),
})

/** The stored ones came after the form was opened. */
export const addStoredReminders = <Form extends FormReminders>(
  form: Form,
  stored: readonly Reminder[],
): Form =>
  form.areStoredRemindersKnown
    ? form
    : {
        ...form,
        areStoredRemindersKnown: true,
        reminders: [
          ...form.reminders,
          ...stored.filter(({kind}) => !form.chosenReminderKinds.includes(kind)),
        ],
      }

/** Reminders that the form had already move with its record; one that was just chosen has its moment. */
export const moveFormReminders = <Form extends FormReminders>(
  before: Form,
  after: Form,
  getBase: (form: Form) => ReminderBase,
): Form => ({
  ...after,
  reminders: after.reminders.flatMap(reminder =>
    before.reminders.includes(reminder)
      ? moveReminders([reminder], getBase(before), getBase(after))
      : reminder,
  ),
})

/** An empty list would delete what is stored, so it is sent only by a form that knows. */
export const areRemindersKnown = ({areStoredRemindersKnown, chosenReminderKinds}: FormReminders) =>
  areStoredRemindersKnown || chosenReminderKinds.length > 0

/** Those of a repeat are distances: one day's time would be wrong on all its other days. */
export const toRelativeReminders = (reminders: readonly Reminder[]): Reminder[] =>
  reminders
    .filter(({kind, offsetMinutes}) => kind !== 'absolute' && typeof offsetMinutes === 'number')
    .map(({remindAt: _remindAt, date: _date, ...distance}) => distance)

/** A reminder that was chosen while the record repeated has no instant yet, and would never fire. */
export const resolveReminderTimes = (
  reminders: readonly Reminder[],
  {date, dateHasTime}: ReminderBase,
  now: Date,
): Reminder[] =>
  reminders.map(reminder => {
    const {kind, offsetMinutes: offset, remindAt} = reminder
    if (remindAt || kind === 'absolute' || typeof offset !== 'number') return reminder
    const target = getRelativeTargetDate({kind, offset, date, dateHasTime}, now)
    return target ? {...reminder, remindAt: target.toISOString()} : reminder
  })
