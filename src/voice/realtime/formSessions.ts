import {getDeviceTimeZone} from '@/i18n/locale'
import {
  booleanSchema,
  enumSchema,
  numberSchema,
  nullableSchema,
  objectSchema,
  REQUIRED_RECURRENCE_FIELDS,
  recurrenceSchemaProperties,
  stringSchema,
  functionTool,
} from '../capture/schemas'
import {EVENT_TYPES, PRIORITIES} from '../capture/tools'
import type {JsonSchema} from '../capture/types'
import type {RealtimeSessionUpdate} from './messages'
import {assembleSessionUpdate, describeMode} from './sessionUpdates'

const NULLABLE_TEXT = nullableSchema(stringSchema())
const NULLABLE_NUMBER = nullableSchema(numberSchema())

const reminderList: JsonSchema = {
  type: 'array',
  description:
    'Use kind "before" for a reminder before a scheduled task or event with a known time, "after" for one counted from now, and "absolute" for an exact date-time. remindAt must be an ISO datetime.',
  items: objectSchema(
    {
      kind: enumSchema(['before', 'after', 'absolute']),
      remindAt: stringSchema('ISO datetime when the reminder fires.'),
      offsetMinutes: {
        ...NULLABLE_NUMBER,
        description: 'Positive relative offset in minutes; null for an absolute reminder.',
      },
      date: {
        ...NULLABLE_TEXT,
        description:
          'Optional ISO datetime of the task or event date that a before reminder belongs to.',
      },
    },
    ['kind', 'remindAt'],
  ),
}

const buildRecurring = (timezone: string) =>
  nullableSchema(objectSchema(recurrenceSchemaProperties(timezone), REQUIRED_RECURRENCE_FIELDS))

const clearTool = (name: string, kind: string) =>
  functionTool(name, `Clears the current active ${kind} draft when the user cancels it.`, {
    type: 'object',
    properties: {},
    required: [],
  })

const section = (heading: string, rules: readonly string[]) =>
  [`${heading}:`, ...rules.map(rule => `- ${rule}`)].join('\n')

const priorityRule = `priority is one of: ${PRIORITIES.join(', ')}. Map Russian intent exactly: "срочно" and "срочный" to urgent; "высокий приоритет" and "важно" to high; "средний приоритет" to medium; "низкий приоритет" to low; "без приоритета" and "обычный" to none.`

const TASK_RULES = [
  section('TASK FIELD RULES', [
    "Keep the user's language in the title. Take dates, times, priorities, reminders and durations out of the title.",
    'scheduledAt is the planned date and time, in the form YYYY-MM-DDTHH:mm:ss.sss. scheduledHasTime is true only when the user named an exact time. A date without an exact time takes T00:00:00.000 and scheduledHasTime false.',
    'deadline is the due date and time, for phrases such as "до", "к", "by" and "until". deadlineHasTime is true only for an exact deadline time. A date without an exact time takes T00:00:00.000 and deadlineHasTime false.',
    priorityRule,
    'durationMinutes is the estimated duration in minutes.',
    'recurring holds an RFC 5545 rrule, dtstart and timezone for a repeating task.',
    'Turn every request to be notified into a non-empty reminders list in the same setTaskFields call. Never put a reminder request into the title and never drop it.',
    'A reminder some time before ("напомни за 15 минут", "remind me 1 hour before"): kind "before", a positive offsetMinutes, remindAt = the scheduled or deadline time minus the offset.',
    'A reminder after some time ("напомни через 30 минут", "remind me later in 2 hours"): kind "after", a positive offsetMinutes, remindAt = the current time plus the offset.',
    'A reminder at a time ("напомни завтра в 9"): kind "absolute", remindAt = the exact local date-time.',
    'The base of a reminder is scheduledAt when there is one, else the deadline. When a "before" reminder has no base and the user gave a concrete date and time, prefer an absolute reminder.',
  ]),
  section('PATCHING RULES', [
    'Call setTaskFields with every field that was asked for. One utterance that asks for a priority and a reminder must carry both in one call.',
    'Leave out every field the user did not mention. Send title only when the user dictated or changed the title explicitly.',
    'An "after" or "before" reminder carries a positive offsetMinutes and the computed ISO remindAt. An "absolute" one carries the exact ISO remindAt.',
  ]),
  section('CLEARING RULES', [
    'An empty title clears the title.',
    'scheduledAt null with scheduledHasTime false clears the scheduled date and time.',
    'deadline null with deadlineHasTime false clears the deadline.',
    'priority "none" clears the priority, and durationMinutes null clears the duration.',
    'recurring null clears the repeat. reminders [] or null clears the reminders.',
    'When the user says cancel, never mind, delete this or clear all, call clearTaskFields.',
  ]),
]

const EVENT_RULES = [
  section('EVENT FIELD RULES', [
    "Keep the user's language in the title. Take dates, times, places, links and meeting words out of the title when they map to fields.",
    'date is YYYY-MM-DD, worked out from the current context.',
    'start and end are HH:mm on the 24-hour clock. A start without an end gets an end exactly 1 hour after the start.',
    'allDay is true only when a date is named without a specific time.',
    'type is "call" for calls, Zoom, Google Meet, syncs and remote meetings, and "event" otherwise.',
    'location is a physical place. url is a meeting or web link. description holds further details that belong in none of title, location and url.',
    'recurring turns repeat phrases into an RFC 5545 rrule, dtstart and timezone. The event forms save reminders only for ordinary events that do not repeat: when a repeating event is asked for, prefer recurring and leave the reminders out.',
    'reminders turns requests to be notified into the reminders list, for ordinary events that do not repeat. A "before" reminder sets offsetMinutes and remindAt = the event start minus the offset.',
  ]),
  section('CLEARING RULES', [
    'An empty text clears title, location, url or description.',
    'start null, end null and allDay true clear the time.',
    'recurring null clears the repeat. reminders [] or null clears the reminders.',
    'When the user says cancel, never mind, delete this or clear all, call clearEventFields.',
  ]),
]

const describeForm = (kind: string, setTool: string, timezone: string) =>
  describeMode(
    `You are the Tandeo ${kind} draft voice editor.`,
    [
      'Answer with tool calls only, never with prose.',
      `Edit one existing ${kind} draft. Never create, approve or delete saved data.`,
      `Use ${setTool} to add, change or clear fields of the current form.`,
      `When the input is filler or has nothing to do with the ${kind} draft, do nothing.`,
    ],
    timezone,
  )

/** Session in which speech edits the open task form. */
export function buildTaskDraftSessionUpdate(language = 'ru'): RealtimeSessionUpdate {
  const timezone = getDeviceTimeZone()
  const fields = objectSchema({
    title: stringSchema(),
    scheduledAt: {
      ...NULLABLE_TEXT,
      description: 'Local date-time YYYY-MM-DDTHH:mm:ss.sss, or null to clear.',
    },
    scheduledHasTime: booleanSchema(),
    deadline: {
      ...NULLABLE_TEXT,
      description: 'Local deadline date-time YYYY-MM-DDTHH:mm:ss.sss, or null to clear.',
    },
    deadlineHasTime: booleanSchema(),
    priority: enumSchema(
      PRIORITIES,
      'urgent for "срочно", high for "высокий приоритет" or "важно", medium for "средний", low for "низкий", none to clear or for no priority.',
    ),
    durationMinutes: NULLABLE_NUMBER,
    reminders: {
      ...nullableSchema(reminderList),
      description:
        'Required whenever the user asks to be reminded: a non-empty list with one object per requested reminder. An empty list or null only clears the reminders.',
    },
    recurring: buildRecurring(timezone),
  })
  return assembleSessionUpdate({
    language,
    instructions: [describeForm('task', 'setTaskFields', timezone), ...TASK_RULES].join('\n\n'),
    tools: [
      functionTool(
        'setTaskFields',
        'Updates fields of the current active task draft. Creates or deletes no saved task.',
        fields,
      ),
      clearTool('clearTaskFields', 'task'),
    ],
  })
}

/** Session in which speech edits the open event form. */
export function buildEventDraftSessionUpdate(language = 'ru'): RealtimeSessionUpdate {
  const timezone = getDeviceTimeZone()
  const fields = objectSchema({
    title: stringSchema(),
    date: {...NULLABLE_TEXT, description: 'YYYY-MM-DD, or null to leave it unchanged.'},
    start: {...NULLABLE_TEXT, description: 'HH:mm start time, or null to clear the time.'},
    end: {...NULLABLE_TEXT, description: 'HH:mm end time, or null to clear the time.'},
    type: enumSchema(EVENT_TYPES),
    allDay: booleanSchema(),
    location: stringSchema(),
    url: stringSchema(),
    description: stringSchema(),
    reminders: nullableSchema(reminderList),
    recurring: buildRecurring(timezone),
  })
  const description = describeForm('calendar event', 'setEventFields', timezone)
  return assembleSessionUpdate({
    language,
    instructions: [description, ...EVENT_RULES].join('\n\n'),
    tools: [
      functionTool(
        'setEventFields',
        'Updates fields of the current active calendar event draft. Creates or deletes no saved event.',
        fields,
      ),
      clearTool('clearEventFields', 'event'),
    ],
  })
}
