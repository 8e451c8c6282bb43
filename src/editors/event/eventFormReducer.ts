import {EventType, type Workspace} from '@/data/types'
import {dayOf} from '@/data/recurrence/zones'
import {getTimeInput, timeToMinutes} from '@/i18n/clockTimes'
import {safeDate, startOfDay} from '@/i18n/dates'
import {getRuleTime} from '@/voice/capture/drafts'
import {moveFormReminders, readReminders, REMINDER_KINDS} from '../formReminders'
import {parseDictatedRule, toFormRepeat} from '../formRepeat'
import {getTimeRangeTexts, parseTimeRange, moveTimeRangeEndpoint} from '../pickers/timeRange'
import {chooseSimpleRange, moveRuleToDate, type SimpleRangeChoice} from '../pickers/repeatRules'
import {type SharedFormAction, sharedFormReducer} from '../sharedFormReducer'
import {
  type EventForm,
  fillEventForm,
  getEventReminderStart,
  getFormStart,
  getListedAttendeeIds,
  normalizeEventForm,
} from './eventForm'

/** Dictated fields; missing ones stay unchanged. */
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
  | SharedFormAction<
      Partial<
        Pick<
          EventForm,
          'title' | 'type' | 'attendeeIds' | 'location' | 'url' | 'description' | 'isWholeSeries'
        >
      >
    >
  | {type: 'day'; day: Date}
  | {type: 'hours'; start: string; end: string}
  | {type: 'workspace'; workspace: Workspace | null}
  | ({type: 'simpleRange'} & SimpleRangeChoice)
  | {type: 'dictate'; fields: DictatedEventFields}
  | {type: 'clear'; selectedDate: Date}

/** Applies an action; `now` determines today's date. */
export const eventFormReducer = (
  form: EventForm,
  {now, ...action}: EventFormAction & {now: Date},
): EventForm => {
  const changed = normalizeEventForm(change(form, action as EventFormAction, now), now)
  return moveFormReminders(form, changed, getEventReminderStart)
}

function change(form: EventForm, action: EventFormAction, now: Date): EventForm {
  switch (action.type) {
    case 'day':
      return moveEventFormToDay(form, action.day)
    case 'hours':
      return {...form, start: action.start, end: action.end, allDay: false}
    case 'workspace': {
      const {workspace} = action
      const moved = {...form, workspaceId: workspace?.id ?? null}
      return {...moved, attendeeIds: getListedAttendeeIds(moved, workspace)}
    }
    case 'simpleRange': {
      const {firstDay, simpleRecurrence} = chooseSimpleRange(form.simpleRecurrence, action, now)
      return {...form, day: firstDay ?? form.day, simpleRecurrence, recurring: null}
    }
    case 'dictate':
      return dictate(form, action.fields)
    case 'clear': {
      const {workspaceId, attendeeIds, dayCount, isSaved, isOccurrence} = form
      const kept = {workspaceId, attendeeIds, dayCount, isSaved, isOccurrence}
      const {selectedDate} = action
      return {...fillEventForm({selectedDate}, now), ...kept, isWholeSeries: true}
    }
    default:
      return sharedFormReducer<EventForm>(form, action)
  }
}

const moveEventFormToDay = (form: EventForm, day: Date): EventForm => ({
  ...form,
  day: startOfDay(day),
  ownDay: null,
  recurring: moveRuleToDate(form.recurring, getFormStart({...form, day})),
})

/**
 * "Every morning at nine" can name the day and the time only in the rule. The day applies to a form that isn't filled
 * in yet, the time also to an all-day event.
 */
function getStartFromRule(form: EventForm, said: DictatedEventFields): DictatedEventFields {
  const rule = parseDictatedRule(said.recurring)
  const isFirst = !form.isSaved && form.title.trim() === ''
  const time = (isFirst || form.allDay) && said.start !== null && getRuleTime(rule)
  return {
    ...(rule && isFirst && {date: dayOf(rule.dtstart)}),
    ...(time && {start: time, allDay: false}),
  }
}

function dictate(form: EventForm, said: DictatedEventFields): EventForm {
  const fields = {...getStartFromRule(form, said), ...said}
  const day = safeDate(fields.date)
  const next = day ? moveEventFormToDay(form, day) : {...form}
  for (const name of ['title', 'location', 'url', 'description'] as const) {
    const text = fields[name]
    if (typeof text === 'string') next[name] = text
  }
  if ('type' in fields) next.type = fields.type === EventType.Call ? 'call' : 'event'
  for (const name of ['start', 'end'] as const) {
    if (fields[name] === null) next.allDay = true
    else if (name in fields) next[name] = getTimeInput(fields[name], form[name])
  }
  // A start without an end ("at three") moves the end with the start, as in the picker.
  if (next.start !== form.start && !('end' in fields)) {
    const hours = parseTimeRange(form.start, form.end, true)
    next.end = getTimeRangeTexts(
      moveTimeRangeEndpoint(hours, 'start', timeToMinutes(next.start) ?? 0),
    ).end
  }
  if (typeof fields.allDay === 'boolean') next.allDay = fields.allDay
  if ('reminders' in fields) {
    next.reminders = readReminders(fields.reminders)
    next.chosenReminderKinds = REMINDER_KINDS
  }
  if ('recurring' in fields) {
    Object.assign(next, toFormRepeat(form, parseDictatedRule(fields.recurring)))
  }
  return next
}
