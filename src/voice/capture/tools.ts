import {type AiAgent, EventType, TaskPriority, type Workspace} from '@/data/types'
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

/** Tasks have their own tools, so "task" isn't an option. */
export const EVENT_TYPES = [EventType.Event, EventType.Call] as const
export const PRIORITIES = Object.values(TaskPriority)

const reminders: JsonSchema = {
  type: 'array',
  description:
    'Requested notifications. Use kind "before" for a reminder before a scheduled task or event with a known time, kind "after" for a reminder relative to now, and kind "absolute" for an exact reminder date-time. remindAt must be an ISO datetime.',
  items: objectSchema(
    {
      kind: enumSchema(['before', 'after', 'absolute']),
      remindAt: stringSchema('ISO datetime when the reminder should fire.'),
      offsetMinutes: numberSchema(
        'Relative offset in minutes. For before reminders, positive minutes before the task/event start. For after reminders, positive minutes from now.',
      ),
      date: stringSchema(
        'Optional ISO datetime of the task/event date that the before reminder is attached to.',
      ),
    },
    ['kind', 'remindAt'],
  ),
}

function buildRecurring(timezone: string): JsonSchema {
  const {exDates, ...properties} = recurrenceSchemaProperties(timezone)
  return nullableSchema({
    ...objectSchema(
      {...properties, exDates: {...exDates, description: 'Excluded local dates, if any.'}},
      REQUIRED_RECURRENCE_FIELDS,
    ),
    description: 'Repeat settings. Parse into RFC5545 RRULE + dtstart + timezone.',
  })
}

/**
 * Schema that allows only known IDs. If there are none, the description tells the model to omit the
 * field.
 */
const knownIdSchema = (ids: readonly string[], description: string, none: string) =>
  ids.length > 0 ? enumSchema(ids, description) : stringSchema(`${none} Omit this field.`)

const knownIds = (records: readonly {id?: string}[]) => records.flatMap(({id}) => (id ? [id] : []))

const memberIds = (workspaces: readonly Workspace[]) => [
  ...new Set(
    workspaces.flatMap(({members}) => (members ?? []).flatMap(({userId}) => userId || [])),
  ),
]

const TITLE = stringSchema()
const draftId = (kind: string) =>
  stringSchema(`Exact Smart Capture draftId returned when this ${kind} was created.`)

const TASK_DATES = {
  scheduledAt: stringSchema(
    'Task start date/time. Return YYYY-MM-DD for date-only phrases like today/tomorrow. Return YYYY-MM-DDTHH:mm:ss.sss only when the user explicitly said a clock time.',
  ),
  scheduledHasTime: booleanSchema(
    'MUST be true only if the user explicitly said a clock time. MUST be false for date-only phrases; when false, scheduledAt should be YYYY-MM-DD.',
  ),
  deadline: stringSchema(
    'Task due date/time. Use for phrases like by/until/before. Return YYYY-MM-DD for date-only deadlines and YYYY-MM-DDTHH:mm:ss.sss only with an explicit clock time.',
  ),
  deadlineHasTime: booleanSchema(
    'MUST be true only if the user explicitly said a clock time. MUST be false for date-only deadline phrases; when false, deadline should be YYYY-MM-DD.',
  ),
}

const EDITED_TASK_DATES = {
  scheduledAt: stringSchema(
    'Return YYYY-MM-DD for date-only phrases. Return YYYY-MM-DDTHH:mm:ss.sss only with an explicit clock time.',
  ),
  scheduledHasTime: booleanSchema(
    'true only if user explicitly said a clock time; false for date-only phrases like today/tomorrow.',
  ),
  deadline: stringSchema(
    'Return YYYY-MM-DD for date-only deadline phrases. Return YYYY-MM-DDTHH:mm:ss.sss only with an explicit clock time.',
  ),
  deadlineHasTime: booleanSchema(
    'true only if user explicitly said a clock time; false for date-only deadline phrases.',
  ),
}

const EVENT_DETAILS = {
  type: enumSchema(EVENT_TYPES),
  allDay: booleanSchema(),
  location: stringSchema(),
  url: stringSchema(),
  description: stringSchema(),
}

function deleteTool(name: SmartCaptureToolName, kind: string) {
  const description = `Cancels and deletes the current active ${kind} draft. Use when user says 'never mind', 'cancel', 'delete this', or changed their mind.`
  const parameters = objectSchema(
    {draftId: stringSchema(`Exact Smart Capture ${kind} draftId to remove.`)},
    ['draftId'],
  )
  return functionTool(name, description, parameters)
}

/**
 * Builds the tools for speech input: create, edit, extend or delete a draft, or ask for
 * clarification.
 */
export function buildSmartCaptureTools(
  timezone: string,
  workspaces: readonly Workspace[] = [],
  agents: readonly AiAgent[] = [],
): SmartCaptureToolDefinition[] {
  const recurring = buildRecurring(timezone)
  const workspaceId = knownIdSchema(
    knownIds(workspaces),
    'Exact id of an available saved project/workspace matched by its spoken name. Omit when no unique name matches.',
    'No saved project/workspace is available.',
  )
  const assigneeId = knownIdSchema(
    memberIds(workspaces),
    'Exact id of a member in the selected workspace, matched by the person’s spoken name. Omit when the workspace or person is not an unambiguous match.',
    'No workspace members are available.',
  )
  const assigneeAgentId = knownIdSchema(
    knownIds(agents),
    'Exact id of an available AI agent matched by its spoken name. Valid for one-off personal tasks and workspace tasks. Omit when the name is not an unambiguous match.',
    'No AI agents are available.',
  )
  const taskDetails = {
    priority: enumSchema(PRIORITIES),
    durationMinutes: numberSchema('Task duration in minutes'),
    workspaceId,
    assigneeId,
    assigneeAgentId,
    reminders,
    recurring,
  }
  const eventDetails = {...EVENT_DETAILS, workspaceId, reminders, recurring}

  return [
    functionTool(
      'createTask',
      'Creates a new task. Always calculate dates based on the current context.',
      objectSchema(
        {
          title: TITLE,
          description: stringSchema('Optional task details.'),
          ...TASK_DATES,
          ...taskDetails,
        },
        ['title'],
      ),
    ),
    functionTool(
      'editTask',
      'Refines the current active task. Use this to add time, change deadline, or fix title.',
      objectSchema(
        {
          draftId: draftId('task'),
          title: TITLE,
          description: stringSchema('Updated full task details.'),
          ...EDITED_TASK_DATES,
          ...taskDetails,
        },
        ['draftId'],
      ),
    ),
    deleteTool('deleteTask', 'task'),
    functionTool(
      'createEvent',
      'Creates a calendar event or a call. Use this for meetings, appointments, and fixed time blocks.',
      objectSchema(
        {
          title: TITLE,
          date: stringSchema(
            'Date in YYYY-MM-DD format. Calculate relative to the provided current date.',
          ),
          start: stringSchema('Start time in HH:mm format (24-hour clock, e.g. 09:00).'),
          end: stringSchema('End time in HH:mm format (24-hour clock, e.g. 10:00).'),
          ...eventDetails,
        },
        ['title', 'date', 'type'],
      ),
    ),
    functionTool(
      'editEvent',
      'Refines the current active calendar event.',
      objectSchema(
        {
          draftId: draftId('event'),
          title: TITLE,
          date: stringSchema('New event date in YYYY-MM-DD format.'),
          start: stringSchema(),
          end: stringSchema(),
          ...eventDetails,
        },
        ['draftId'],
      ),
    ),
    deleteTool('deleteEvent', 'event'),
    functionTool(
      'createNote',
      'Creates a new note for ideas, thoughts, observations, references, addresses, or freeform text.',
      objectSchema(
        {
          title: stringSchema('Note title summarizing the content.'),
          text: stringSchema(
            "Full note body. Preserve the user's actual thought/details, not just a summary.",
          ),
          workspaceId,
        },
        ['title', 'text'],
      ),
    ),
    functionTool(
      'editNote',
      'Refines the current active note draft.',
      objectSchema(
        {
          draftId: draftId('note'),
          title: TITLE,
          text: stringSchema('Updated full note body when the user adds or changes note details.'),
          workspaceId,
        },
        ['draftId'],
      ),
    ),
    functionTool(
      'appendToNote',
      'Appends new text to an existing Smart Capture note draft without replacing the existing text.',
      objectSchema(
        {
          draftId: stringSchema('Exact Smart Capture note draftId to append to.'),
          text: stringSchema('Only the new note text to append.'),
        },
        ['draftId', 'text'],
      ),
    ),
    deleteTool('deleteNote', 'note'),
    functionTool(
      'needsClarification',
      'Asks a short clarification instead of guessing an entity or target.',
      objectSchema(
        {question: stringSchema('A concise Russian clarification question for the user.')},
        ['question'],
      ),
    ),
  ]
}

/** Allowed arguments per tool, which don't depend on the account's IDs. */
export const SMART_CAPTURE_ALLOWED_KEYS: ReadonlyMap<string, readonly string[]> = new Map(
  buildSmartCaptureTools('').map(({name, parameters}) => [
    name,
    Object.keys(parameters.properties ?? {}),
  ]),
)
