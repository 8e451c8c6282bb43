import {isRecord} from '@/auth/api/errors'
import {isNonEmptyString} from '@/data/recurrence/rules'
import type {AiAgent, Workspace} from '@/data/types'
import {
  EVENT_TYPES,
  isSmartCaptureToolName,
  PRIORITIES,
  SMART_CAPTURE_ALLOWED_KEYS,
  type SmartCaptureToolName,
} from './tools'
import type {SmartCaptureTaskDraft, ToolArguments} from './types'

export type SmartCaptureToolValidation =
  | {ok: true; toolName: SmartCaptureToolName; args: ToolArguments}
  | {ok: false; question: string}

/** The answer to every invalid tool call. */
export const SMART_CAPTURE_RETRY_QUESTION =
  'Не удалось надёжно разобрать команду. Повторите её, пожалуйста, чуть точнее.'

// These patterns check only the format: parsing rejects dates that don't exist.
const LOCAL_DATE = /^\d{4}-\d\d-\d\d$/
const LOCAL_DATE_OR_TIME = /^\d{4}-\d\d-\d\d(T\d\d:\d\d(:\d\d(\.\d{3})?)?)?$/
const CLOCK_TIME = /^([01]\d|2[0-3]):[0-5]\d$/
const NO_TIME = '--:--'

const TEXT_KEYS = [
  'title',
  'description',
  'location',
  'url',
  'workspaceId',
  'assigneeId',
  'assigneeAgentId',
  'text',
]

const isText = (value: unknown) => typeof value === 'string'
const isFlag = (value: unknown) => typeof value === 'boolean'
const isAbsent = (value: unknown) => value === undefined
const isNone = (value: unknown) => value === undefined || value === null
const matches = (value: unknown, pattern: RegExp) =>
  typeof value === 'string' && pattern.test(value)

const isOneOf = (values: readonly unknown[], value: unknown) => values.includes(value)

const isReminder = (value: unknown) =>
  isRecord(value) &&
  isOneOf(['before', 'after', 'absolute'], value.kind) &&
  isNonEmptyString(value.remindAt) &&
  (isNone(value.offsetMinutes) ||
    (Number.isFinite(value.offsetMinutes) && Number(value.offsetMinutes) >= 0)) &&
  (isAbsent(value.date) || isText(value.date))

const areReminders = (value: unknown) =>
  isAbsent(value) || (Array.isArray(value) && value.every(isReminder))

const isValidRecurring = (value: unknown) =>
  isNone(value) ||
  (isRecord(value) &&
    isNonEmptyString(value.rrule) &&
    isNonEmptyString(value.dtstart) &&
    isNonEmptyString(value.timezone) &&
    (isAbsent(value.exDates) ||
      (Array.isArray(value.exDates) && value.exDates.every(date => matches(date, LOCAL_DATE)))))

/** An edit needs a draft ID and at least one other field. */
const isEdit = (args: ToolArguments) =>
  isNonEmptyString(args.draftId) && Object.keys(args).length > 1

const isTask = (args: ToolArguments) =>
  [args.scheduledAt, args.deadline].every(
    date => isNone(date) || matches(date, LOCAL_DATE_OR_TIME),
  ) &&
  [args.scheduledHasTime, args.deadlineHasTime].every(flag => isAbsent(flag) || isFlag(flag)) &&
  (isAbsent(args.durationMinutes) || Number.isFinite(args.durationMinutes)) &&
  (isAbsent(args.priority) || isOneOf(PRIORITIES, args.priority)) &&
  areReminders(args.reminders) &&
  isValidRecurring(args.recurring) &&
  !(isNonEmptyString(args.assigneeId) && isNonEmptyString(args.assigneeAgentId)) &&
  // Agents can't work on recurring tasks.
  (!isNonEmptyString(args.assigneeAgentId) || isNone(args.recurring))

const isEvent = (args: ToolArguments) =>
  (isAbsent(args.date) || matches(args.date, LOCAL_DATE)) &&
  [args.start, args.end].every(
    time => isNone(time) || time === NO_TIME || matches(time, CLOCK_TIME),
  ) &&
  (isAbsent(args.allDay) || isFlag(args.allDay)) &&
  (isAbsent(args.type) || isOneOf(EVENT_TYPES, args.type)) &&
  areReminders(args.reminders) &&
  isValidRecurring(args.recurring)

const isNewEvent = (args: ToolArguments) =>
  isNonEmptyString(args.title) &&
  isNonEmptyString(args.date) &&
  !isAbsent(args.type) &&
  (args.allDay === true || isNonEmptyString(args.start))

/** Returns the cleaned arguments, or null if they are invalid. */
function acceptArguments(name: SmartCaptureToolName, args: ToolArguments): ToolArguments | null {
  const acceptIf = (isAccepted: boolean, accepted = args) => (isAccepted ? accepted : null)
  const {draftId, question, text, title} = args
  switch (name) {
    case 'needsClarification':
      return isNonEmptyString(question) ? {question: question.trim()} : null
    case 'deleteTask':
    case 'deleteEvent':
    case 'deleteNote':
      return isNonEmptyString(draftId) ? {draftId: draftId.trim()} : null
    case 'appendToNote':
      return isNonEmptyString(draftId) && isNonEmptyString(text)
        ? {draftId: draftId.trim(), text}
        : null
    case 'createNote':
      return acceptIf(isNonEmptyString(title) && isNonEmptyString(text))
    case 'editNote':
      return acceptIf(isEdit(args))
    case 'createTask':
      return acceptIf(isNonEmptyString(title) && isTask(args))
    case 'editTask':
      return acceptIf(isEdit(args) && isTask(args))
    case 'createEvent':
      return acceptIf(isNewEvent(args) && isEvent(args))
    case 'editEvent':
      return acceptIf(isEdit(args) && isEvent(args))
  }
}

/**
 * Validates a tool call. The model's output is untrusted, so only calls that match their tool's
 * schema pass.
 */
export function validateSmartCaptureToolCall(
  toolName: unknown,
  args: unknown,
): SmartCaptureToolValidation {
  const refusal = {ok: false, question: SMART_CAPTURE_RETRY_QUESTION} as const
  if (!isSmartCaptureToolName(toolName) || !isRecord(args)) return refusal
  const allowed = SMART_CAPTURE_ALLOWED_KEYS.get(toolName) ?? []
  if (!Object.keys(args).every(key => allowed.includes(key))) return refusal
  if (!TEXT_KEYS.every(key => isAbsent(args[key]) || isText(args[key]))) return refusal
  const accepted = acceptArguments(toolName, args)
  return accepted ? {ok: true, toolName, args: accepted} : refusal
}

/**
 * Resolves the assignee: a known agent or a member of the task's project. Unknown ones are removed.
 */
export function withKnownSmartCaptureTaskAssignment<Draft extends Partial<SmartCaptureTaskDraft>>(
  draft: Draft,
  workspaces: readonly Workspace[],
  agents: readonly AiAgent[],
): Draft {
  if (draft.assigneeAgentId) {
    const agent = agents.find(({id}) => id === draft.assigneeAgentId)
    if (agent) return {...draft, assigneeId: null, assignee: null, assigneeAgent: agent}
    const {assigneeAgentId: _id, assigneeAgent: _agent, ...rest} = draft
    return rest as Draft
  }
  if (typeof draft.assigneeId !== 'string') return draft
  const workspace = workspaces.find(({id}) => id === draft.workspaceId)
  const member = workspace?.members?.find(({userId}) => userId === draft.assigneeId)
  if (member) {
    return {...draft, assigneeAgentId: null, assigneeAgent: null, assignee: member.user ?? null}
  }
  const {assigneeId: _id, assignee: _assignee, ...rest} = draft
  return rest as Draft
}
