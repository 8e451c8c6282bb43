import {type AiAgent, EventType, TaskPriority, type Workspace} from '@/data/types'
import {
  boolean,
  choice,
  number,
  orNull,
  record,
  REPEAT_REQUIRED,
  repeatProperties,
  text,
  tool,
} from './schemas'
import type {JsonSchema, SmartCaptureToolDefinition} from './types'

export const SMART_CAPTURE_TOOL_NAMES = [
  'createEvent',
  'editEvent',
  'deleteEvent',
  'createTask',
  'editTask',
  'deleteTask',
  'createNote',
  'editNote',
  'appendToNote',
  'deleteNote',
  'needsClarification',
] as const
export type SmartCaptureToolName = (typeof SMART_CAPTURE_TOOL_NAMES)[number]

export const isSmartCaptureToolName = (name: unknown): name is SmartCaptureToolName =>
  SMART_CAPTURE_TOOL_NAMES.some(known => known === name)

/** "task" is no type to choose: tasks have tools of their own. */
export const EVENT_TYPES = [EventType.Event, EventType.Call] as const
export const PRIORITIES = Object.values(TaskPriority)

const reminders: JsonSchema = {
  type: 'array',
  description:
    'Requested notifications. Use kind "before" for a reminder before a scheduled task or event with a known time, kind "after" for a reminder relative to now, and kind "absolute" for an exact reminder date-time. remindAt must be an ISO datetime.',
  items: record(
    {
      kind: choice(['before', 'after', 'absolute']),
      remindAt: text('ISO datetime when the reminder should fire.'),
      offsetMinutes: number(
        'Relative offset in minutes. For before reminders, positive minutes before the task/event start. For after reminders, positive minutes from now.',
      ),
      date: text(
        'Optional ISO datetime of the task/event date that the before reminder is attached to.',
      ),
    },
    ['kind', 'remindAt'],
  ),
}

function buildRecurring(timezone: string): JsonSchema {
  const {exDates, ...properties} = repeatProperties(timezone)
  return orNull({
    ...record(
      {...properties, exDates: {...exDates, description: 'Excluded local dates, if any.'}},
      REPEAT_REQUIRED,
    ),
    description: 'Repeat settings. Parse into RFC5545 RRULE + dtstart + timezone.',
  })
}

/** A text that can only be one of the known ids; without any, the model is told to leave it out. */
const idOf = (ids: readonly string[], description: string, none: string) =>
  ids.length > 0 ? choice(ids, description) : text(`${none} Omit this field.`)

const knownIds = (records: readonly {id?: string}[]) => records.flatMap(({id}) => (id ? [id] : []))

const memberIds = (workspaces: readonly Workspace[]) => [
  ...new Set(
    workspaces.flatMap(({members}) => (members ?? []).flatMap(({userId}) => userId || [])),
  ),
]

const TITLE = text()
const draftId = (kind: string) =>
  text(`Exact Smart Capture draftId returned when this ${kind} was created.`)

const TASK_DATES = {
  scheduledAt: text(
    'Task start date/time. Return YYYY-MM-DD for date-only phrases like today/tomorrow. Return YYYY-MM-DDTHH:mm:ss.sss only when the user explicitly said a clock time.',
  ),
  scheduledHasTime: boolean(
    'MUST be true only if the user explicitly said a clock time. MUST be false for date-only phrases; when false, scheduledAt should be YYYY-MM-DD.',
  ),
  deadline: text(
    'Task due date/time. Use for phrases like by/until/before. Return YYYY-MM-DD for date-only deadlines and YYYY-MM-DDTHH:mm:ss.sss only with an explicit clock time.',
  ),
  deadlineHasTime: boolean(
    'MUST be true only if the user explicitly said a clock time. MUST be false for date-only deadline phrases; when false, deadline should be YYYY-MM-DD.',
  ),
}

const EDITED_TASK_DATES = {
  scheduledAt: text(
    'Return YYYY-MM-DD for date-only phrases. Return YYYY-MM-DDTHH:mm:ss.sss only with an explicit clock time.',
  ),
  scheduledHasTime: boolean(
    'true only if user explicitly said a clock time; false for date-only phrases like today/tomorrow.',
  ),
  deadline: text(
    'Return YYYY-MM-DD for date-only deadline phrases. Return YYYY-MM-DDTHH:mm:ss.sss only with an explicit clock time.',
  ),
  deadlineHasTime: boolean(
    'true only if user explicitly said a clock time; false for date-only deadline phrases.',
  ),
}

const EVENT_DETAILS = {
  type: choice(EVENT_TYPES),
  allDay: boolean(),
  location: text(),
  url: text(),
  description: text(),
}

function deleteTool(name: SmartCaptureToolName, kind: string) {
  const description = `Cancels and deletes the current active ${kind} draft. Use when user says 'never mind', 'cancel', 'delete this', or changed their mind.`
  const parameters = record({draftId: text(`Exact Smart Capture ${kind} draftId to remove.`)}, [
    'draftId',
  ])
  return tool(name, description, parameters)
}

/** What the speech model may do: create, refine, extend or remove one draft, or ask a question. */
export function buildSmartCaptureTools(
  timezone: string,
  workspaces: readonly Workspace[] = [],
  agents: readonly AiAgent[] = [],
): SmartCaptureToolDefinition[] {
  const recurring = buildRecurring(timezone)
  const workspaceId = idOf(
    knownIds(workspaces),
    'Exact id of an available saved project/workspace matched by its spoken name. Omit when no unique name matches.',
    'No saved project/workspace is available.',
  )
  const assigneeId = idOf(
    memberIds(workspaces),
    'Exact id of a member in the selected workspace, matched by the person’s spoken name. Omit when the workspace or person is not an unambiguous match.',
    'No workspace members are available.',
  )
  const assigneeAgentId = idOf(
    knownIds(agents),
    'Exact id of an available AI agent matched by its spoken name. Valid for one-off personal tasks and workspace tasks. Omit when the name is not an unambiguous match.',
    'No AI agents are available.',
  )
  const taskDetails = {
    priority: choice(PRIORITIES),
    durationMinutes: number('Task duration in minutes'),
    workspaceId,
    assigneeId,
    assigneeAgentId,
    reminders,
    recurring,
  }
  const eventDetails = {...EVENT_DETAILS, workspaceId, reminders, recurring}

  return [
    tool(
      'createTask',
      'Creates a new task. Always calculate dates based on the current context.',
      record(
        {title: TITLE, description: text('Optional task details.'), ...TASK_DATES, ...taskDetails},
        ['title'],
      ),
    ),
    tool(
      'editTask',
      'Refines the current active task. Use this to add time, change deadline, or fix title.',
      record(
        {
          draftId: draftId('task'),
          title: TITLE,
          description: text('Updated full task details.'),
          ...EDITED_TASK_DATES,
          ...taskDetails,
        },
        ['draftId'],
      ),
    ),
    deleteTool('deleteTask', 'task'),
    tool(
      'createEvent',
      'Creates a calendar event or a call. Use this for meetings, appointments, and fixed time blocks.',
      record(
        {
          title: TITLE,
          date: text('Date in YYYY-MM-DD format. Calculate relative to the provided current date.'),
          start: text('Start time in HH:mm format (24-hour clock, e.g. 09:00).'),
          end: text('End time in HH:mm format (24-hour clock, e.g. 10:00).'),
          ...eventDetails,
        },
        ['title', 'date', 'type'],
      ),
    ),
    tool(
      'editEvent',
      'Refines the current active calendar event.',
      record(
        {
          draftId: draftId('event'),
          title: TITLE,
          date: text('New event date in YYYY-MM-DD format.'),
          start: text(),
          end: text(),
          ...eventDetails,
        },
        ['draftId'],
      ),
    ),
    deleteTool('deleteEvent', 'event'),
    tool(
      'createNote',
      'Creates a new note for ideas, thoughts, observations, references, addresses, or freeform text.',
      record(
        {
          title: text('Note title summarizing the content.'),
          text: text(
            "Full note body. Preserve the user's actual thought/details, not just a summary.",
          ),
          workspaceId,
        },
        ['title', 'text'],
      ),
    ),
    tool(
      'editNote',
      'Refines the current active note draft.',
      record(
        {
          draftId: draftId('note'),
          title: TITLE,
          text: text('Updated full note body when the user adds or changes note details.'),
          workspaceId,
        },
        ['draftId'],
      ),
    ),
    tool(
      'appendToNote',
      'Appends new text to an existing Smart Capture note draft without replacing the existing text.',
      record(
        {
          draftId: text('Exact Smart Capture note draftId to append to.'),
          text: text('Only the new note text to append.'),
        },
        ['draftId', 'text'],
      ),
    ),
    deleteTool('deleteNote', 'note'),
    tool(
      'needsClarification',
      'Asks a short clarification instead of guessing an entity or target.',
      record({question: text('A concise Russian clarification question for the user.')}, [
        'question',
      ]),
    ),
  ]
}

/** The arguments that each tool takes; they don't depend on the known ids. */
export const SMART_CAPTURE_ALLOWED_KEYS: ReadonlyMap<string, readonly string[]> = new Map(
  buildSmartCaptureTools('').map(({name, parameters}) => [
    name,
    Object.keys(parameters.properties ?? {}),
  ]),
)
