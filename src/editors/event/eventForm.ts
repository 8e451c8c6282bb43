import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {
  getEventIdentity,
  getEventRecurringValue,
  getEventSimpleRecurrenceValue,
  isEventSeriesOccurrence,
} from '@/data/recurrence/rules'
import {type ReminderBase, scheduleReminders} from '@/data/recurrence/reminderTimes'
import {convertWallTimeToDate, convertRuleToDeviceZone} from '@/data/recurrence/zones'
import {type CalendarEvent, EventType, type Workspace, type WorkspaceMember} from '@/data/types'
import {getTimeInput} from '@/i18n/clockTimes'
import {
  addMinutes,
  daysBetween,
  safeDate,
  startOfDay,
  toLocalDateInput,
  toLocalDateTimeSeconds,
} from '@/i18n/dates'
import {atTime} from '../datePicker/pickerDays'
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

/** The state of the event editor's form. */
export interface EventForm extends FormReminders, FormRepeat {
  title: string
  type: 'event' | 'call'
  /** At midnight. */
  day: Date
  /** The chosen day, if it is past, while the form shows the first day of the repeat instead. */
  ownDay: Date | null
  /** "HH:mm"; both keep their value while the event is all-day. */
  start: string
  end: string
  allDay: boolean
  /** The length of an all-day event. */
  dayCount: number
  workspaceId: string | null
  attendeeIds: readonly string[]
  location: string
  url: string
  description: string
  /** `isSaved` and `isOccurrence` never change while the form is open. */
  isSaved: boolean
  isOccurrence: boolean
}

/** The event or draft from which the event form is filled. */
export interface EventFormSource {
  event?: CalendarEvent | null
  draft?: EventEditorDraft | null
  selectedDate: Date
}

export const getSavedEvent = (event: CalendarEvent | null | undefined): CalendarEvent | null =>
  event?.id ? event : null

/**
 * The form is filled again when this key changes. It ignores what changes by itself, such as the object of a
 * saved event after a sync or the current time as the day of a new event, so that typed input stays.
 */
export const getEventFormKey = ({event, draft}: EventFormSource): string => {
  const saved = getSavedEvent(event)
  // A draft without a title comes from a slot drawn on the timeline. All slots share one key, so that unsaved input is
  // restored for any of them.
  const titledDraft = draft?.title ? draft : null
  return JSON.stringify(saved ? getEventIdentity(saved) : [event ?? titledDraft])
}

/** The event's start; midnight for an all-day event. */
export function getFormStart({
  day,
  start,
  allDay,
}: Pick<EventForm, 'day' | 'start' | 'allDay'>): Date {
  return allDay ? startOfDay(day) : atTime(day, start)
}

export const getEventReminderStart = (form: EventForm): ReminderBase => ({
  date: getFormStart(form),
  dateHasTime: !form.allDay,
})

// Who can be invited

const NOBODY: readonly WorkspaceMember[] = []

/** Empty for a workspace without other members. */
export const getInvitableMembers = (workspace: Workspace | null): readonly WorkspaceMember[] =>
  workspace?.members && workspace.members.length > 1 ? workspace.members : NOBODY

/** Keeps all attendees when the workspace's members are unknown. */
export function getListedAttendeeIds(
  {workspaceId, attendeeIds}: Pick<EventForm, 'workspaceId' | 'attendeeIds'>,
  workspace: Workspace | null,
): string[] {
  if (!workspaceId) return []
  const isListed = (id: string) => getInvitableMembers(workspace).some(({userId}) => userId === id)
  return [...new Set(attendeeIds)].filter(id => !workspace?.members || isListed(id))
}

// Dependent fields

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

/** Makes day, recurrence and reminders consistent after a change. */
export function normalizeEventForm(form: EventForm, now: Date): EventForm {
  const settled = {...form, day: form.ownDay ?? form.day, ownDay: null as Date | null}
  if (startsRepeat(form)) {
    const soonest = startOfDay(normalizeEventRecurrenceStartDate(getFormStart(settled), now))
    const isPast = soonest > settled.day
    const day =
      isPast && form.recurring && form.isRuleChosen
        ? getFirstRuleDay(soonest, form.recurring)
        : soonest
    if (form.recurring && day > settled.day) settled.ownDay = settled.day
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
    settled.reminders = scheduleReminders(form.reminders, getEventReminderStart(settled))
  }
  return settled
}

/** Converts the event's clock times from `zone` to the device's current time zone. */
export function convertFormTimeZone(form: EventForm, zone: string): EventForm {
  if (form.allDay) return form
  const day = toLocalDateInput(form.day)
  const [start, end] = [form.start, form.end].map(clock =>
    convertWallTimeToDate(zone, `${day}T${clock}:00`),
  )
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
