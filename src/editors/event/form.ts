import {workspaceIdOf} from '@/data/model/projectOf'
import {
  getEventIdentity,
  getEventRecurringValue,
  getEventSimpleRecurrenceValue,
  getSimpleTaskRecurrenceFromRecurring,
  isEventSeriesOccurrence,
  isValidRecurring,
} from '@/data/recurrence/rules'
import {toDeviceDays} from '@/data/recurrence/zones'
import {
  type CalendarEvent,
  EventType,
  type RecurringRule,
  type SimpleRecurrence,
  type Workspace,
  type WorkspaceMember,
} from '@/data/types'
import {getTimeInput, timeToMinutes} from '@/i18n/clockTimes'
import {addMinutes, daysBetween, safeDate, startOfDay, toLocalDateTimeSeconds} from '@/i18n/dates'
import {
  addStoredReminders,
  asDistances,
  chooseReminders,
  type FormReminders,
  readReminders,
  REMINDER_KINDS,
} from '../formReminders'
import {getClockTimes, openClockRange, withTime} from '../pickers/clockRange'
import {
  chooseSimpleRange,
  chooseSimpleRecurrence,
  fitSimpleRecurrence,
  followDate,
  isOtherRule,
  onDeviceClock,
  type SimpleRangeChoice,
} from '../pickers/repeatRules'
import type {EventEditorDraft, Reminder} from '../types'
import {
  clockOf,
  countBackFrom,
  getSuggestedEventStart,
  normalizeEventRecurrenceStartDate,
  shouldNormalizeEventRecurrenceStart,
} from './eventTimes'

/** What the event editor holds while it is open. */
export interface EventForm extends FormReminders {
  title: string
  type: 'event' | 'call'
  /** At midnight. */
  day: Date
  /** "HH:mm"; both are kept while the event takes the whole day. */
  start: string
  end: string
  allDay: boolean
  /** How many days an event without hours takes. */
  dayCount: number
  workspaceId: string | null
  attendeeIds: readonly string[]
  location: string
  url: string
  description: string
  /** At most one of these two is set. */
  simpleRecurrence: SimpleRecurrence | null
  recurring: RecurringRule | null
  /** Somebody has chosen the rule; that of a series only goes along when its date is moved. */
  isRuleChosen: boolean
  /** These two stay as they are. */
  isSaved: boolean
  isOccurrence: boolean
  /** Of an occurrence: the changes are for all of its series. */
  isWholeSeries: boolean
}

/** What the editor was opened with. */
export interface EventFormSource {
  event?: CalendarEvent | null
  draft?: EventEditorDraft | null
  selectedDate: Date
}

export const getSavedEvent = (event: CalendarEvent | null | undefined): CalendarEvent | null =>
  event?.id ? event : null

/**
 * Another key means another form. A saved event comes back from every sync in a new object, and the
 * day of a new one can be a ticking clock; neither may take away what is being typed.
 */
export const getEventFormKey = ({event, draft}: EventFormSource): string => {
  const saved = getSavedEvent(event)
  return JSON.stringify(saved ? getEventIdentity(saved) : [event ?? draft ?? null])
}

/** When the event begins; one without hours at midnight. */
export function getFormStart({
  day,
  start,
  allDay,
}: Pick<EventForm, 'day' | 'start' | 'allDay'>): Date {
  const minutes = allDay ? 0 : (timeToMinutes(start) ?? 0)
  return new Date(day.getFullYear(), day.getMonth(), day.getDate(), 0, minutes)
}

// Who can be invited

const NOBODY: readonly WorkspaceMember[] = []

/** Nobody to choose from in a project that the user has alone. */
export const getInvitableMembers = (workspace: Workspace | null): readonly WorkspaceMember[] =>
  workspace?.members && workspace.members.length > 1 ? workspace.members : NOBODY

/** A project that isn't on the device, or came without its members, may have anybody. */
export function getListedAttendeeIds(
  {workspaceId, attendeeIds}: Pick<EventForm, 'workspaceId' | 'attendeeIds'>,
  workspace: Workspace | null,
): string[] {
  if (!workspaceId) return []
  const isListed = (id: string) => getInvitableMembers(workspace).some(({userId}) => userId === id)
  return [...new Set(attendeeIds)].filter(id => !workspace?.members || isListed(id))
}

// Keeping the fields in line

const startsRepeat = ({
  recurring,
  simpleRecurrence,
  isSaved,
  isOccurrence,
  isWholeSeries,
}: EventForm) =>
  simpleRecurrence !== null ||
  shouldNormalizeEventRecurrenceStart({
    hasRecurrence: recurring !== null,
    isEditMode: isSaved,
    isSeriesOccurrence: isOccurrence,
    seriesEditMode: isWholeSeries,
  })

/** The earliest day that the date picker offers. */
export const getEarliestDay = (form: EventForm, today: Date): Date | null =>
  startsRepeat(form) ? today : null

/** Brings day, repeat and reminders in line after any of them has changed. */
export function settle(form: EventForm, now: Date): EventForm {
  const settled = {...form}
  if (startsRepeat(form)) {
    settled.day = startOfDay(normalizeEventRecurrenceStartDate(getFormStart(form), now))
  }
  if (form.simpleRecurrence) {
    const fitted = fitSimpleRecurrence(settled.day, form.simpleRecurrence, now)
    settled.day = fitted.firstDay
    settled.simpleRecurrence = fitted.simpleRecurrence
  }
  const start = getFormStart(settled)
  if (form.recurring) {
    settled.recurring = {...form.recurring, dtstart: toLocalDateTimeSeconds(start)}
    settled.reminders = asDistances(form.reminders)
  } else {
    settled.reminders = form.reminders.map(one => countBackFrom(one, start, !form.allDay))
  }
  return settled
}

// Filling

const DEFAULT_MINUTES = 30

export function fillEventForm({event, draft, selectedDate}: EventFormSource, now: Date): EventForm {
  const saved = getSavedEvent(event)
  const fields: EventEditorDraft | CalendarEvent = event ?? draft ?? {}
  const suggested = getSuggestedEventStart(selectedDate, now)
  const day = startOfDay(safeDate(fields.date) ?? safeDate(fields.start) ?? suggested)
  const start = getTimeInput(fields.start, clockOf(suggested))
  const isOccurrence = isEventSeriesOccurrence(saved)
  const rule = getEventRecurringValue(fields as Partial<CalendarEvent>)
  const lastDayEnd = safeDate(fields.allDayEndDate)
  return settle(
    {
      title: fields.title ?? '',
      type: fields.type === EventType.Call ? 'call' : 'event',
      day,
      start,
      end: getTimeInput(fields.end, endAfter(day, start)),
      allDay:
        fields.allDay === true || fields.start === '--:--' || (saved !== null && !saved.start),
      dayCount: Math.max(1, lastDayEnd ? daysBetween(day, lastDayEnd) : 1),
      workspaceId: workspaceIdOf(fields),
      attendeeIds: Array.isArray(fields.attendees) ? fields.attendees : [],
      location: fields.location ?? '',
      url: fields.url ?? '',
      description: fields.description ?? '',
      reminders: fields.reminders ?? [],
      areStoredRemindersKnown: !saved || Boolean(fields.reminders),
      chosenReminderKinds: [],
      simpleRecurrence: getEventSimpleRecurrenceValue(fields as Partial<CalendarEvent>),
      recurring:
        rule && (saved ? toDeviceDays(rule, safeDate(fields.occurrenceAt)) : onDeviceClock(rule)),
      isRuleChosen: saved === null,
      isSaved: saved !== null,
      isOccurrence,
      isWholeSeries: false,
    },
    now,
  )
}

const endAfter = (day: Date, start: string) =>
  clockOf(addMinutes(getFormStart({day, start, allDay: false}), DEFAULT_MINUTES))

// Changing

/** What a dictation says about the form; a field that it doesn't name stays as it is. */
export interface DictatedEventFields {
  title?: unknown
  type?: unknown
  date?: unknown
  start?: unknown
  end?: unknown
  allDay?: unknown
  location?: unknown
  url?: unknown
  description?: unknown
  reminders?: unknown
  recurring?: unknown
}

export type EventFormAction =
  | {
      type: 'change'
      fields: Partial<
        Pick<
          EventForm,
          'title' | 'type' | 'attendeeIds' | 'location' | 'url' | 'description' | 'isWholeSeries'
        >
      >
    }
  | {type: 'day'; day: Date}
  | {type: 'hours'; start: string; end: string}
  | {type: 'workspace'; workspace: Workspace | null}
  | {type: 'reminders'; reminders: Reminder[]}
  /** The stored ones, read after the form was opened. */
  | {type: 'storedReminders'; reminders: Reminder[]}
  | {type: 'rule'; rule: RecurringRule | null}
  | {type: 'simpleRule'; rule: RecurringRule | null}
  | ({type: 'simpleRange'} & SimpleRangeChoice)
  | {type: 'dictate'; fields: DictatedEventFields}
  | {type: 'clear'; selectedDate: Date}

/** The form after one step; the current time decides what "today" is. */
export const eventFormReducer = (
  form: EventForm,
  {now, ...action}: EventFormAction & {now: Date},
): EventForm => {
  const changed = settle(change(form, action as EventFormAction, now), now)
  return withMovedReminders(form, changed)
}

/** Without hours there is nothing to count back from, so reminders before the event move by days. */
function withMovedReminders(before: EventForm, after: EventForm): EventForm {
  const moved = after.day.getTime() - before.day.getTime()
  if (moved === 0 || !after.allDay) return after
  const reminders = after.reminders.map(reminder => {
    const remindAt = safeDate(reminder.remindAt)
    return reminder.kind === 'before' && remindAt && before.reminders.includes(reminder)
      ? {...reminder, remindAt: new Date(remindAt.getTime() + moved).toISOString()}
      : reminder
  })
  return {...after, reminders}
}

function change(form: EventForm, action: EventFormAction, now: Date): EventForm {
  switch (action.type) {
    case 'change':
      return {...form, ...action.fields}
    case 'day':
      return onDay(form, action.day)
    case 'hours':
      return {...form, start: action.start, end: action.end, allDay: false}
    case 'workspace': {
      const {workspace} = action
      const moved = {...form, workspaceId: workspace?.id ?? null}
      return {...moved, attendeeIds: getListedAttendeeIds(moved, workspace)}
    }
    case 'reminders':
      return chooseReminders(form, action.reminders)
    case 'storedReminders':
      return addStoredReminders(form, action.reminders)
    case 'rule':
      return {
        ...form,
        recurring: action.rule,
        simpleRecurrence: null,
        isRuleChosen: isOtherRule(form, action.rule),
        isWholeSeries: true,
      }
    case 'simpleRule':
      return {
        ...form,
        recurring: null,
        simpleRecurrence: chooseSimpleRecurrence(form.simpleRecurrence, action.rule),
      }
    case 'simpleRange': {
      const {firstDay, simpleRecurrence} = chooseSimpleRange(form.simpleRecurrence, action, now)
      return {...form, day: firstDay ?? form.day, simpleRecurrence, recurring: null}
    }
    case 'dictate':
      return dictate(form, action.fields)
    case 'clear': {
      const suggested = getSuggestedEventStart(action.selectedDate, now)
      const [day, start] = [startOfDay(suggested), clockOf(suggested)]
      return {
        ...form,
        title: '',
        type: 'event',
        day,
        start,
        end: endAfter(day, start),
        allDay: false,
        location: '',
        url: '',
        description: '',
        reminders: [],
        chosenReminderKinds: REMINDER_KINDS,
        simpleRecurrence: null,
        recurring: null,
        isRuleChosen: true,
        isWholeSeries: true,
      }
    }
  }
}

const onDay = (form: EventForm, day: Date): EventForm => ({
  ...form,
  day: startOfDay(day),
  recurring: followDate(form.recurring, getFormStart({...form, day})),
})

function dictate(form: EventForm, fields: DictatedEventFields): EventForm {
  const day = safeDate(fields.date)
  const next = day ? onDay(form, day) : {...form}
  for (const name of ['title', 'location', 'url', 'description'] as const) {
    const text = fields[name]
    if (typeof text === 'string') next[name] = text
  }
  if ('type' in fields) next.type = fields.type === EventType.Call ? 'call' : 'event'
  for (const name of ['start', 'end'] as const) {
    if (fields[name] === null) next.allDay = true
    else if (name in fields) next[name] = getTimeInput(fields[name], form[name])
  }
  // "At three" says nothing of the end, which goes along as it does in the picker.
  if (next.start !== form.start && !('end' in fields)) {
    const hours = openClockRange(form.start, form.end, true)
    next.end = getClockTimes(withTime(hours, 'start', timeToMinutes(next.start) ?? 0)).end
  }
  if (typeof fields.allDay === 'boolean') next.allDay = fields.allDay
  if ('reminders' in fields) {
    next.reminders = readReminders(fields.reminders)
    next.chosenReminderKinds = REMINDER_KINDS
  }
  if ('recurring' in fields) {
    const rule = isValidRecurring(fields.recurring) ? onDeviceClock(fields.recurring) : null
    next.simpleRecurrence = form.simpleRecurrence && getSimpleTaskRecurrenceFromRecurring(rule)
    next.recurring = form.simpleRecurrence ? null : rule
    next.isRuleChosen = true
    next.isWholeSeries = true
  }
  return next
}
