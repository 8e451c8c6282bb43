import {moveReminders, type ReminderBase} from '@/data/recurrence/reminderTimes'
import type {Reminder} from '@/data/types'
import {getRelativeTargetDate, type ReminderKind} from './pickers/reminderRules'

/** The reminder fields of a form. */
export interface FormReminders {
  reminders: Reminder[]
  /** Whether the record's stored reminders are loaded. */
  areStoredRemindersKnown: boolean
  /** The kinds that the user edited: stored reminders that load later don't replace them. */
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

/** Adds stored reminders that were loaded after the form opened. */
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

/**
 * Moves the form's earlier reminders with its record. A reminder chosen in the same step already has its
 * time.
 */
export function moveFormReminders<Form extends FormReminders>(
  before: Form,
  after: Form,
  getBase: (form: Form) => ReminderBase,
): Form {
  const moved = moveReminders(before.reminders, getBase(before), getBase(after))
  if (moved === before.reminders) return after
  const reminders = after.reminders.map(
    reminder => moved[before.reminders.indexOf(reminder)] ?? reminder,
  )
  return {...after, reminders}
}

/** Sending an empty list deletes stored reminders, so unknown reminders are not sent. */
export const areRemindersKnown = ({areStoredRemindersKnown, chosenReminderKinds}: FormReminders) =>
  areStoredRemindersKnown || chosenReminderKinds.length > 0

/** A series keeps only offsets: a fixed time would fit just one of its occurrences. */
export const toRelativeReminders = (reminders: readonly Reminder[]): Reminder[] =>
  reminders
    .filter(({kind, offsetMinutes}) => kind !== 'absolute' && typeof offsetMinutes === 'number')
    .map(({remindAt: _remindAt, date: _date, ...distance}) => distance)

/** Adds the time to reminders chosen while the record repeated: without one they would never fire. */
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
