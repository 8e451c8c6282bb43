import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {
  getEventIdentity,
  getEventRecurringValue,
  getEventSimpleRecurrenceValue,
  isEventSeriesOccurrence,
} from '@/data/recurrence/rules'
import {type ReminderBase, scheduleReminders} from '@/data/recurrence/reminderTimes'
import {momentIn, convertRuleToDeviceZone} from '@/data/recurrence/zones'
import {type CalendarEvent, EventType, type Workspace, type WorkspaceMember} from '@/data/types'
import {getTimeInput, timeToMinutes} from '@/i18n/clockTimes'
import {
  addMinutes,
  daysBetween,
  safeDate,
  startOfDay,
  toLocalDateInput,
  toLocalDateTimeSeconds,
} from '@/i18n/dates'
import {toRelativeReminders, type FormReminders} from '../formReminders'
import {type FormRepeat, getFirstRuleDay, shiftFormRuleDays} from '../formRepeat'
import {fitSimpleRecurrence, withDeviceTimeZone} from '../pickers/repeatRules'
import type {EventEditorDraft} from '../types'
import {
  toClockTime,
  getSuggestedEventStart,
  normalizeEventRecurrenceStartDate,
  shouldNormalizeEventRecurrenceStart,
} from './eventTimes'

/** What the event editor holds while it is open. */
export interface EventForm extends FormReminders, FormRepeat {
  title: string
  type: 'event' | 'call'
  /** At midnight. */
  day: Date
  /** The past day of one occurrence, while its whole series shows today. */
  ownDay: Date | null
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
  /** These two stay as they are. */
  isSaved: boolean
  isOccurrence: boolean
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
  // A time that was drawn over the hours is none of its texts.
  const said = draft?.title ? draft : null
  return JSON.stringify(saved ? getEventIdentity(saved) : [event ?? said])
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

export const getFormReminderBase = (form: EventForm): ReminderBase => ({
  date: getFormStart(form),
  dateHasTime: !form.allDay,
})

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
export function normalizeEventForm(form: EventForm, now: Date): EventForm {
  const settled = {...form, day: form.ownDay ?? form.day, ownDay: null as Date | null}
  if (startsRepeat(form)) {
    const soonest = startOfDay(normalizeEventRecurrenceStartDate(getFormStart(settled), now))
    const isPast = soonest > settled.day
    const day =
      isPast && form.recurring && form.isRuleChosen
        ? getFirstRuleDay(soonest, form.recurring)
        : soonest
    if (form.isOccurrence && day > settled.day) settled.ownDay = settled.day
    settled.day = day
  }
  if (form.simpleRecurrence) {
    const fitted = fitSimpleRecurrence(settled.day, form.simpleRecurrence, now)
    settled.day = fitted.firstDay
    settled.simpleRecurrence = fitted.simpleRecurrence
  }
  const start = getFormStart(settled)
  if (form.recurring) {
    settled.recurring = {...form.recurring, dtstart: toLocalDateTimeSeconds(start)}
    settled.reminders = toRelativeReminders(form.reminders)
  } else {
    settled.reminders = scheduleReminders(form.reminders, getFormReminderBase(settled))
  }
  return settled
}

/** The event at its moment, by the clock of where the device has travelled to from that zone. */
export function convertFormTimeZone(form: EventForm, zone: string): EventForm {
  if (form.allDay) return form
  const day = toLocalDateInput(form.day)
  const [start, end] = [form.start, form.end].map(clock => momentIn(zone, `${day}T${clock}:00`))
  return {
    ...form,
    day: startOfDay(start!),
    start: toClockTime(start!),
    end: toClockTime(end!),
    recurring: shiftFormRuleDays(form, day, toLocalDateInput(start)),
  }
}

// Filling

const DEFAULT_MINUTES = 30

export function fillEventForm({event, draft, selectedDate}: EventFormSource, now: Date): EventForm {
  const saved = getSavedEvent(event)
  const fields: EventEditorDraft | CalendarEvent = event ?? draft ?? {}
  const suggested = getSuggestedEventStart(selectedDate, now)
  const day = startOfDay(safeDate(fields.date) ?? safeDate(fields.start) ?? suggested)
  const start = getTimeInput(fields.start, toClockTime(suggested))
  const isOccurrence = isEventSeriesOccurrence(saved)
  const rule = getEventRecurringValue(fields as Partial<CalendarEvent>)
  const lastDayEnd = safeDate(fields.allDayEndDate)
  return normalizeEventForm(
    {
      title: fields.title ?? '',
      type: fields.type === EventType.Call ? 'call' : 'event',
      day,
      start,
      end: getTimeInput(fields.end, getDefaultEndTime(day, start)),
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
        rule &&
        (saved
          ? convertRuleToDeviceZone(rule, safeDate(fields.occurrenceAt))
          : withDeviceTimeZone(rule)),
      isRuleChosen: saved === null,
      isSaved: saved !== null,
      isOccurrence,
      isWholeSeries: false,
      ownDay: null,
    },
    now,
  )
}

export const getDefaultEndTime = (day: Date, start: string) =>
  toClockTime(addMinutes(getFormStart({day, start, allDay: false}), DEFAULT_MINUTES))
