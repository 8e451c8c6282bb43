import type {
  AiAgent,
  EventType,
  NoteContent,
  RecurringRule,
  Reminder,
  SimpleRecurrence,
  TaskPriority,
  TaskStatus,
  UserSummary,
  Workspace,
} from '@/data/types'

/** A JSON schema, as far as the speech model's tools use it. */
export interface JsonSchema {
  type?: string
  description?: string
  enum?: readonly string[]
  properties?: Readonly<Record<string, JsonSchema>>
  required?: readonly string[]
  additionalProperties?: false
  items?: JsonSchema
  anyOf?: readonly JsonSchema[]
}

/** A function that the speech model may call. */
export interface SmartCaptureToolDefinition {
  type: 'function'
  name: string
  description: string
  parameters: JsonSchema
}

/** The arguments of a call, as the model sent them. */
export type ToolArguments = Record<string, unknown>

export interface RealtimeToolCallMeta {
  /** Tells one call from the next; a draft takes it as its id. */
  callId: string
  itemId?: string
}

/** Carries out what the model asks the app to do. */
export type ToolCallHandler = (
  name: string,
  values: ToolArguments,
  meta: RealtimeToolCallMeta,
) => void

/** What the model is told about a call. */
export interface SmartCaptureToolOutput {
  ok: boolean
  applied: boolean
  /** Names the draft that the call created. */
  draftId?: string
  error?: string
}

// Drafts: what was said, until the user approves it

export interface SmartCaptureTaskDraft {
  /** The call that created it. */
  id?: string
  title: string
  description?: string | null
  /** A local date-time without an offset. */
  scheduledAt?: string | null
  scheduledHasTime?: boolean
  deadline?: string | null
  deadlineHasTime?: boolean
  priority?: TaskPriority
  durationMinutes?: number | null
  workspaceId?: string | null
  assigneeId?: string | null
  assignee?: UserSummary | null
  assigneeAgentId?: string | null
  assigneeAgent?: AiAgent | null
  reminders?: Reminder[]
  recurring?: RecurringRule | null
  /** These two only after the user has edited the draft. */
  simpleRecurrence?: SimpleRecurrence | null
  status?: TaskStatus
}

export interface SmartCaptureEventDraft {
  id?: string
  title: string
  /** A local date. */
  date: string
  /** "HH:mm", or "--:--" for no time. */
  start?: string | null
  end?: string | null
  type: Exclude<EventType, 'task'>
  allDay?: boolean
  location?: string | null
  url?: string | null
  description?: string | null
  workspaceId?: string | null
  reminders?: Reminder[]
  recurring?: RecurringRule | null
}

export interface SmartCaptureNoteDraft {
  id: string
  title: string
  text: string
  content: NoteContent
  workspaceId?: string | null
}

/** What the model is told of the account and of the drafts so far. */
export interface SmartCaptureDraftContext {
  tasks?: readonly SmartCaptureTaskDraft[]
  events?: readonly SmartCaptureEventDraft[]
  notes?: readonly SmartCaptureNoteDraft[]
  workspaces?: readonly Workspace[]
  agents?: readonly AiAgent[]
}
