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

/** The parts of JSON Schema used by the model's tools. */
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

/** A function that the model can call. */
export interface SmartCaptureToolDefinition {
  type: 'function'
  name: string
  description: string
  parameters: JsonSchema
}

/** Arguments of a tool call, as sent by the model. */
export type ToolArguments = Record<string, unknown>

export interface RealtimeToolCallMeta {
  /** Unique per tool call; becomes the ID of the created draft. */
  callId: string
  itemId?: string
}

/** Executes a tool call. */
export type ToolCallHandler = (
  name: string,
  values: ToolArguments,
  meta: RealtimeToolCallMeta,
) => void

/** Result of a tool call, sent to the model. */
export interface SmartCaptureToolOutput {
  ok: boolean
  applied: boolean
  /** ID of the created draft. */
  draftId?: string
  error?: string
}

// Drafts created by voice input

export interface SmartCaptureTaskDraft {
  /** ID of the tool call that created the draft. */
  id?: string
  title: string
  description?: string | null
  /** Local date and time without an offset. */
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
  /** `simpleRecurrence` and `status` are set only after the user has edited the draft. */
  simpleRecurrence?: SimpleRecurrence | null
  status?: TaskStatus
}

export interface SmartCaptureEventDraft {
  id?: string
  title: string
  /** Local date. */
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

/** Account data and drafts sent to the model. */
export interface SmartCaptureDraftContext {
  tasks?: readonly SmartCaptureTaskDraft[]
  events?: readonly SmartCaptureEventDraft[]
  notes?: readonly SmartCaptureNoteDraft[]
  workspaces?: readonly Workspace[]
  agents?: readonly AiAgent[]
}
