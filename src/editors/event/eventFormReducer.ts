import {EventType, type RecurringRule, type Workspace} from '@/data/types'
import {dayOf, isDateOnly} from '@/data/recurrence/zones'
import {getTimeInput, timeToMinutes} from '@/i18n/clockTimes'
import {safeDate, startOfDay} from '@/i18n/dates'
import {addStoredReminders, chooseReminders, readReminders, REMINDER_KINDS} from '../formReminders'
import {
  chooseRule,
  chooseSimpleRule,
  noRepeat,
  parseDictatedRule,
  toFormRepeat,
} from '../formRepeat'
import {getTimeRangeTexts, parseTimeRange, moveTimeRangeEndpoint} from '../pickers/timeRange'
import {chooseSimpleRange, moveRuleToDate, type SimpleRangeChoice} from '../pickers/repeatRules'
import type {Reminder} from '../types'
import {toClockTime, getSuggestedEventStart} from './eventTimes'
import {
  getDefaultEndTime,
  type EventForm,
  getFormStart,
  getListedAttendeeIds,
  normalizeEventForm,
} from './eventForm'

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
  const changed = normalizeEventForm(change(form, action as EventFormAction, now), now)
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
      return moveEventFormToDay(form, action.day)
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
      return chooseRule(form, action.rule)
    case 'simpleRule':
      return chooseSimpleRule(form, action.rule)
    case 'simpleRange': {
      const {firstDay, simpleRecurrence} = chooseSimpleRange(form.simpleRecurrence, action, now)
      return {...form, day: firstDay ?? form.day, simpleRecurrence, recurring: null}
    }
    case 'dictate':
      return dictate(form, action.fields)
    case 'clear': {
      const suggested = getSuggestedEventStart(action.selectedDate, now)
      const [day, start] = [startOfDay(suggested), toClockTime(suggested)]
      return {
        ...form,
        title: '',
        type: 'event',
        day,
        ownDay: null,
        start,
        end: getDefaultEndTime(day, start),
        allDay: false,
        location: '',
        url: '',
        description: '',
        reminders: [],
        chosenReminderKinds: REMINDER_KINDS,
        ...noRepeat,
      }
    }
  }
}

const moveEventFormToDay = (form: EventForm, day: Date): EventForm => ({
  ...form,
  day: startOfDay(day),
  ownDay: null,
  recurring: moveRuleToDate(form.recurring, getFormStart({...form, day})),
})

/** "Every morning at nine" may name its day and its hour only in the rule. */
function getStartFromRule(rule: RecurringRule | null): DictatedEventFields {
  if (!rule || !safeDate(rule.dtstart)) return {}
  const time = rule.dtstart.slice('YYYY-MM-DDT'.length, 'YYYY-MM-DDTHH:mm'.length)
  return {date: dayOf(rule.dtstart), ...(!isDateOnly(rule.dtstart) && {start: time})}
}

function dictate(form: EventForm, said: DictatedEventFields): EventForm {
  const isFirst = !form.isSaved && form.title.trim() === ''
  const fields = isFirst ? {...getStartFromRule(parseDictatedRule(said.recurring)), ...said} : said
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
  // "At three" says nothing of the end, which goes along as it does in the picker.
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
