import {isRecord, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {agentErrorCopy} from './copy'
import {objectOrEmpty, findFirstText, readEach} from '../replyFields'
import type {
  TaskRun,
  TaskRunInputOption,
  TaskRunInputPayload,
  TaskRunInputQuestion,
  TaskRunInputRequest,
} from '../model/aiTypes'

/**
 * Parses and merges agent runs. The service sends them over the socket, in responses and inside other
 * records, in any order. The state with the highest `sequence` is the newest.
 */

const booleanOrNull = (value: unknown) => (typeof value === 'boolean' ? value : null)

// Statuses

/** The statuses of a run that is still working, in order of progress. */
const WORKING_STATUSES = ['QUEUED', 'PREPARING', 'WORKING', 'REVIEWING', 'IMPROVING']
const WAITING_STATUSES = ['NEEDS_INPUT', 'NEEDS_REVIEW']

/** Statuses of an active run. */
export const ACTIVE_TASK_RUN_STATUSES: ReadonlySet<string> = new Set([
  ...WORKING_STATUSES,
  ...WAITING_STATUSES,
  'CANCEL_REQUESTED',
  'CANCELLING',
])

const isWaiting = (status: string) => WAITING_STATUSES.includes(status)

export const isActiveTaskRun = (run: Pick<TaskRun, 'status'> | null | undefined): boolean =>
  run ? ACTIVE_TASK_RUN_STATUSES.has(run.status.toUpperCase()) : false

// Parsing

function readOption(value: unknown): TaskRunInputOption | null {
  if (typeof value === 'string') {
    const label = findFirstText(value)
    return label === null ? null : {id: null, label}
  }
  if (!isRecord(value)) return null
  const label = findFirstText(value.label, value.text, value.value)
  return label === null
    ? null
    : {id: findFirstText(value.id), label, value: findFirstText(value.value)}
}

function readQuestion(value: unknown): TaskRunInputQuestion | null {
  if (!isRecord(value)) return null
  const id = findFirstText(value.id)
  const text = findFirstText(value.text, value.prompt, value.title)
  if (id === null || text === null) return null
  return {
    id,
    text,
    type: findFirstText(value.type),
    required: value.required === true,
    placeholder: findFirstText(value.placeholder),
    allowSkip: value.allowSkip === true,
    multiple: booleanOrNull(value.multiple),
    allowMultiple: booleanOrNull(value.allowMultiple),
    selectionMode: findFirstText(value.selectionMode),
    selectionType: findFirstText(value.selectionType),
    options: readEach(value.options, readOption),
  }
}

export function normalizeTaskRunInputRequest(value: unknown): TaskRunInputRequest | null {
  if (!isRecord(value)) return null
  const id = findFirstText(value.id, value.inputRequestId)
  if (id === null) return null
  return {
    id,
    type: findFirstText(value.type),
    message: findFirstText(value.message, value.text, value.prompt, value.title),
    text: findFirstText(value.text),
    prompt: findFirstText(value.prompt),
    title: findFirstText(value.title),
    freeResponsePlaceholder: findFirstText(value.freeResponsePlaceholder),
    questions: readEach(value.questions, readQuestion),
  }
}

/** Data known from the context of the payload. */
interface TaskRunContext {
  taskId?: string | null
}

/** Parses a run, or a record that contains one; null without a run ID or task ID. */
export function normalizeTaskRun(value: unknown, context?: TaskRunContext): TaskRun | null {
  if (!isRecord(value)) return null
  const inner = typeof value.id === 'string' ? value : (value.taskRun ?? value.run)
  const run = isRecord(inner) ? inner : value
  const taskId = findFirstText(run.taskId, objectOrEmpty(run.task).id, context?.taskId)
  if (typeof run.id !== 'string' || taskId === null) return null

  const result = objectOrEmpty(run.result)
  const inputRequest = normalizeTaskRunInputRequest(run.inputRequest)
  const noteId = findFirstText(run.noteId, run.resultEntityId, result.noteId)
  return {
    ...run,
    id: run.id,
    taskId,
    agentId: typeof run.agentId === 'string' ? run.agentId : '',
    status: findFirstText(run.status)?.toUpperCase() ?? 'UNKNOWN',
    sequence: typeof run.sequence === 'number' && Number.isFinite(run.sequence) ? run.sequence : 0,
    publicMessage: findFirstText(run.publicMessage),
    cancelRequested: run.cancelRequested === true,
    cancelReason: findFirstText(objectOrEmpty(run.publicContract).cancelReason, run.cancelReason),
    inputRequestId: findFirstText(run.inputRequestId) ?? inputRequest?.id ?? null,
    inputRequest,
    noteId,
    resultEntityId: findFirstText(run.resultEntityId) ?? noteId,
    resultEntityType: findFirstText(run.resultEntityType) ?? (noteId === null ? null : 'NOTE'),
    resultUrl: findFirstText(run.resultUrl, run.url, result.url),
  }
}

/** Returns the run contained in a sync event. */
export const getTaskRunFromSyncPayload = (
  payload: unknown,
  context?: TaskRunContext,
): TaskRun | null =>
  isRecord(payload) ? normalizeTaskRun(payload.taskRun ?? payload.run, context) : null

// Merging

/** After an answer, copies of the run that still contain the answered question are ignored for this long. */
const ANSWERED_QUESTION_TIMEOUT_MS = 30_000

const namedRequestId = (run: TaskRun) => run.inputRequest?.id ?? run.inputRequestId

interface MergeTaskRunOptions {
  /** The current time of the device's clock, in milliseconds. */
  now: number
  /** Ignores a run with the same sequence. The socket sends duplicates. */
  requireNewerSequence?: boolean
}

/** Merges a newer copy into the run. Returns `previous` when the copy contains nothing new. */
export function mergeTaskRunBySequence(
  previous: TaskRun | null | undefined,
  next: TaskRun,
  {now, requireNewerSequence = false}: MergeTaskRunOptions,
): TaskRun {
  const requestId = namedRequestId(next)
  const acknowledgedId = previous?.acknowledgedInputRequestId ?? null
  if (previous) {
    if (next.sequence < previous.sequence) return previous
    if (requireNewerSequence && next.sequence === previous.sequence) return previous
    const isAnsweredQuestion =
      acknowledgedId !== null &&
      requestId === acknowledgedId &&
      next.sequence <= previous.sequence &&
      now - (previous.inputAcknowledgedAt ?? 0) < ANSWERED_QUESTION_TIMEOUT_MS
    if (isAnsweredQuestion) return previous
  }

  const status = next.status.toUpperCase()
  const previousRequest = previous?.inputRequest
  const hasNewQuestion = requestId !== null && requestId !== acknowledgedId
  return {
    ...previous,
    ...next,
    status,
    inputRequest:
      next.inputRequest ??
      (previousRequest && next.inputRequestId !== null && previousRequest.id === next.inputRequestId
        ? previousRequest
        : null),
    lastActiveStatus: WORKING_STATUSES.includes(status)
      ? status
      : (previous?.lastActiveStatus ?? next.lastActiveStatus ?? null),
    acknowledgedInputRequestId: hasNewQuestion
      ? null
      : (acknowledgedId ?? next.acknowledgedInputRequestId ?? null),
    inputAcknowledgedAt: hasNewQuestion
      ? null
      : (previous?.inputAcknowledgedAt ?? next.inputAcknowledgedAt ?? null),
  }
}

/** Returns the run's temporary state after an answer, until the service sends the next one. */
export function acknowledgeTaskRunInput(
  run: TaskRun,
  inputRequestId: string,
  now: number,
): TaskRun {
  const status = run.lastActiveStatus?.toUpperCase()
  const isInactive =
    !status || isWaiting(status) || ['FAILED', 'CANCELLED', 'COMPLETED'].includes(status)
  return {
    ...run,
    status: isInactive ? 'WORKING' : status,
    requiresInput: false,
    inputRequest: null,
    inputRequestId: null,
    acknowledgedInputRequestId: inputRequestId,
    inputAcknowledgedAt: now,
  }
}

// Requests

const runPath = (runId: string) => `/task-runs/${encodeURIComponent(runId)}`

const NO_REQUEST = {requiresInput: false, inputRequest: null, inputRequestId: null}

/** Parses a response that is either a run or only a status, which is merged into the cached run. */
function readCommandReply(
  reply: unknown,
  runId: string,
  cached: TaskRun | null | undefined,
  keepsRequest: (status: string) => boolean,
): TaskRun | null {
  const run = normalizeTaskRun(reply)
  if (run) return run
  if (!cached || !isRecord(reply) || typeof reply.status !== 'string') return null
  const status = reply.status.trim().toUpperCase()
  return normalizeTaskRun({
    ...cached,
    ...reply,
    id: runId,
    status,
    ...(!keepsRequest(status) && NO_REQUEST),
  })
}

export const getTaskRun = async (
  apiFetch: ApiFetch,
  runId: string,
  taskId?: string | null,
): Promise<TaskRun | null> => normalizeTaskRun(await apiFetch(runPath(runId)), {taskId})

/** The service can respond with the answered question instead of the run. */
const isAnsweredInputRequest = (reply: unknown, runId: string) =>
  isRecord(reply) && (reply.runId === runId || Array.isArray(reply.questions))

export async function postTaskRunInput(
  apiFetch: ApiFetch,
  runId: string,
  answer: TaskRunInputPayload,
  cached?: TaskRun | null,
): Promise<TaskRun | null> {
  const reply = await apiFetch(`${runPath(runId)}/input`, {
    method: 'POST',
    body: JSON.stringify(answer),
  })
  return isAnsweredInputRequest(reply, runId)
    ? null
    : readCommandReply(reply, runId, cached, isWaiting)
}

export async function postTaskRunCancel(
  apiFetch: ApiFetch,
  runId: string,
  cached?: TaskRun | null,
): Promise<TaskRun | null> {
  const reply = await apiFetch(`${runPath(runId)}/cancel`, {method: 'POST'})
  return readCommandReply(reply, runId, cached, () => false)
}

/** Assigns a task to an agent. `task` is the updated task, if the response contains it. */
export async function patchTaskAgent(
  apiFetch: ApiFetch,
  taskId: string,
  agentId: string,
): Promise<{task?: unknown; run: TaskRun | null}> {
  const reply = await apiFetch(`/tasks/${encodeURIComponent(taskId)}`, {
    method: 'PATCH',
    body: JSON.stringify({assigneeType: 'AGENT', assigneeId: agentId}),
  })
  if (!isRecord(reply)) throw new UserFacingError(agentErrorCopy.assignmentUnconfirmed)
  return {task: reply.task, run: normalizeTaskRun(reply.run)}
}

// Socket events

export const TASK_RUN_UPDATED_EVENT = 'TASK_RUN_UPDATED'

interface EventSource {
  on: (event: string, listener: (payload: unknown) => void) => unknown
  off: (event: string, listener: (payload: unknown) => void) => unknown
}

/** Calls the handler for each run received over the socket. Returns an unsubscribe function. */
export function subscribeTaskRunUpdates(
  socket: EventSource,
  handler: (run: TaskRun) => void,
): () => void {
  const listener = (payload: unknown) => {
    const run = getTaskRunFromSyncPayload(payload)
    if (run) handler(run)
  }
  socket.on(TASK_RUN_UPDATED_EVENT, listener)
  return () => void socket.off(TASK_RUN_UPDATED_EVENT, listener)
}
