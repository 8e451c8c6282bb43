import type {EventContent} from '@/data/recurrence/contents'
import {scheduleReminders} from '@/data/recurrence/reminderTimes'
import {getEventRecurringValue} from '@/data/recurrence/rules'
import type {CalendarEvent, Reminder, Workspace} from '@/data/types'
import {addDays, toLocalDateInput} from '@/i18n/dates'
import {areRemindersKnown, type FormReminders, resolveReminderTimes} from '../formReminders'
import {listChangedFields, rebasePayloadLists} from '../pickChangedFields'
import {withDeviceTimeZone} from '../pickers/repeatRules'
import type {EventEditorPayload} from '../types'
import {prepareEventReminders} from './eventTimes'
import {
  type EventForm,
  getEventReminderStart,
  getFormStart,
  getListedAttendeeIds,
  getSavedEvent,
  normalizeEventForm,
} from './eventForm'

/** Fields of the event form that aren't part of the event. */
type FormOnlyFields =
  | keyof Omit<FormReminders, 'reminders'>
  | 'isRuleChosen'
  | 'isSaved'
  | 'isOccurrence'
  | 'isWholeSeries'
  | 'ownDay'
/** Fields with other names or another structure in the payload. */
type Times = (typeof TIMES)[number] | 'day' | 'dayCount'
type People = 'attendees' | 'attendeeIds'
type Content = Exclude<keyof EventForm | EventContent, FormOnlyFields | Times | People>

const TIMES = ['date', 'start', 'end', 'allDay', 'allDayEndDate'] as const

/** The values that the user can edit, for comparison. */
const contentOf = (form: EventForm) =>
  ({
    title: form.title.trim(),
    type: form.type,
    day: form.day.getTime(),
    hours: form.allDay ? null : [form.start, form.end],
    workspaceId: form.workspaceId,
    attendeeIds: form.attendeeIds,
    location: form.location.trim(),
    url: form.url.trim(),
    description: form.description.trim(),
    reminders: form.reminders,
    simpleRecurrence: form.simpleRecurrence,
    // The rule's start follows from the event's date, so only the other parts are compared.
    recurring: form.isRuleChosen ? [form.recurring?.rrule, form.recurring?.timezone] : null,
  }) satisfies Record<Content | 'day' | 'hours' | 'attendeeIds', unknown>

/** The payload fields of each form value. */
const FIELDS: Record<keyof ReturnType<typeof contentOf>, readonly (keyof EventEditorPayload)[]> = {
  title: ['title'],
  type: ['type'],
  // Dates and times are always sent together. A time alone would apply to a date that another user has chosen since.
  day: TIMES,
  hours: TIMES,
  workspaceId: ['workspaceId', 'workspace', 'attendees'],
  attendeeIds: ['attendees'],
  location: ['location'],
  url: ['url'],
  description: ['description'],
  reminders: ['reminders'],
  simpleRecurrence: ['simpleRecurrence'],
  recurring: ['recurring'],
}

/**
 * Returns the form as it was filled, but with the scope that the user has chosen since. Choosing a scope can move a past
 * day, which must not count as the user's change.
 */
const asFilled = ({isWholeSeries}: EventForm, filled: EventForm, now: Date) =>
  normalizeEventForm({...filled, isWholeSeries}, now)

function listChanges(form: EventForm, filled: EventForm, now: Date) {
  return listChangedFields(
    contentOf(asFilled(form, filled, now)),
    contentOf(normalizeEventForm(form, now)),
    FIELDS,
  )
}

/** Whether closing would lose input. Settings of an event without any text don't count. */
export const isChanged = (form: EventForm, filled: EventForm, now: Date): boolean =>
  [form.title, filled.title, form.location, form.url, form.description].some(text => text.trim()) &&
  listChanges(form, filled, now).length > 0

export function buildEventPayload(
  given: EventForm,
  {
    event,
    current,
    workspace,
  }: {
    event?: CalendarEvent | null
    /** The latest version of the saved event, which may have changed since the form was filled. */
    current?: CalendarEvent | null
    workspace: Workspace | null
  },
  now: Date,
  filled: EventForm = given,
): EventEditorPayload {
  const form = normalizeEventForm(given, now)
  const saved = getSavedEvent(event)
  const {allDay, simpleRecurrence, recurring} = form
  const changes = saved && listChanges(given, filled, now)
  const hasRule = recurring !== null && (!saved || (form.isOccurrence && form.isWholeSeries))
  // The stored rule starts on the first day of the series, the form's rule on the opened occurrence.
  const isMoved = changes?.some(name => name === 'date' || name === 'recurring') ?? true
  const storedRule = isMoved ? null : getEventRecurringValue(saved)
  const payload = {
    ...saved,
    ...(changes && {changes}),
    ...(form.isOccurrence &&
      form.isWholeSeries && {shownAt: getFormStart(asFilled(form, filled, now))}),
    title: form.title.trim(),
    type: form.type,
    date: toLocalDateInput(form.day),
    start: allDay ? '--:--' : form.start,
    end: allDay ? '--:--' : form.end,
    workspaceId: form.workspaceId,
    workspace: workspace ?? (form.workspaceId === saved?.workspace?.id ? saved!.workspace! : null),
    attendees: getListedAttendeeIds(form, workspace),
    location: form.location.trim() || null,
    url: form.url.trim() || null,
    description: form.description.trim() || null,
    allDay,
    allDayEndDate: allDay ? toLocalDateInput(addDays(form.day, form.dayCount)) : null,
    simpleRecurrence,
    // The time zone may have changed while the form was open: its clock times are those of the current zone.
    recurring: hasRule
      ? (storedRule ?? (saved ? recurring : withDeviceTimeZone(recurring)))
      : undefined,
    reminders: areRemindersKnown(form) ? remindersToSave(form, now) : undefined,
  } satisfies EventEditorPayload & Record<Content | EventContent, unknown>
  const {reminders, attendeeIds: attendees} = filled
  return rebasePayloadLists('event', payload, {reminders, attendees}, current)
}

/** The reminders of a series are offsets; each occurrence has its own times. */
function remindersToSave(form: EventForm, now: Date): Reminder[] {
  const base = getEventReminderStart(form)
  if (form.recurring) return scheduleReminders(form.reminders, base)
  return prepareEventReminders(
    resolveReminderTimes(form.reminders, base, now),
    getFormStart(form),
    !form.allDay,
  )
}
