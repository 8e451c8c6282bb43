import {isRecord, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {agentErrorCopy} from './copy'
import {objectOrEmpty, firstText, readEach} from '../replyFields'
import type {
  TaskRun,
  TaskRunInputOption,
  TaskRunInputPayload,
  TaskRunInputQuestion,
  TaskRunInputRequest,
} from '../model/aiTypes'

/**
 * An agent's work on a task, as the service reports it: over the socket, in replies and inside other
 * records, in any order. The highest `sequence` is the newest state.
 */

const booleanOrNull = (value: unknown) => (typeof value === 'boolean' ? value : null)

// Statuses

/** In their order of progress. */
const WORKING_STATUSES = ['QUEUED', 'PREPARING', 'WORKING', 'REVIEWING', 'IMPROVING']
const WAITING_STATUSES = ['NEEDS_INPUT', 'NEEDS_REVIEW']

/** The statuses of a run that is still going on. */
export const ACTIVE_TASK_RUN_STATUSES: ReadonlySet<string> = new Set([
  ...WORKING_STATUSES,
  ...WAITING_STATUSES,
  'CANCEL_REQUESTED',
  'CANCELLING',
])

const isWaiting = (status: string) => WAITING_STATUSES.includes(status)

export const isActiveTaskRun = (run: Pick<TaskRun, 'status'> | null | undefined): boolean =>
  run ? ACTIVE_TASK_RUN_STATUSES.has(run.status.toUpperCase()) : false

// Reading what the service sends

function readOption(value: unknown): TaskRunInputOption | null {
  if (typeof value === 'string') {
    const label = firstText(value)
    return label === null ? null : {id: null, label}
  }
  if (!isRecord(value)) return null
  const label = firstText(value.label, value.text, value.value)
  return label === null ? null : {id: firstText(value.id), label, value: firstText(value.value)}
}

function readQuestion(value: unknown): TaskRunInputQuestion | null {
  if (!isRecord(value)) return null
  const id = firstText(value.id)
  const text = firstText(value.text, value.prompt, value.title)
  if (id === null || text === null) return null
  return {
    id,
    text,
    type: firstText(value.type),
    required: value.required === true,
    placeholder: firstText(value.placeholder),
    allowSkip: value.allowSkip === true,
    multiple: booleanOrNull(value.multiple),
    allowMultiple: booleanOrNull(value.allowMultiple),
    selectionMode: firstText(value.selectionMode),
    selectionType: firstText(value.selectionType),
    options: readEach(value.options, readOption),
  }
}

export function normalizeTaskRunInputRequest(value: unknown): TaskRunInputRequest | null {
  if (!isRecord(value)) return null
  const id = firstText(value.id, value.inputRequestId)
  if (id === null) return null
  return {
    id,
    type: firstText(value.type),
    message: firstText(value.message, value.text, value.prompt, value.title),
    text: firstText(value.text),
    prompt: firstText(value.prompt),
    title: firstText(value.title),
    freeResponsePlaceholder: firstText(value.freeResponsePlaceholder),
    questions: readEach(value.questions, readQuestion),
  }
}

/** What is known of a run besides its payload. */
interface TaskRunContext {
  taskId?: string | null
}

/** A run, or a record that holds one, as a `TaskRun`; null when it names no run or no task. */
export function normalizeTaskRun(value: unknown, context?: TaskRunContext): TaskRun | null {
  if (!isRecord(value)) return null
  const inner = typeof value.id === 'string' ? value : (value.taskRun ?? value.run)
  const run = isRecord(inner) ? inner : value
  const taskId = firstText(run.taskId, objectOrEmpty(run.task).id, context?.taskId)
  if (typeof run.id !== 'string' || taskId === null) return null

  const result = objectOrEmpty(run.result)
  const inputRequest = normalizeTaskRunInputRequest(run.inputRequest)
  const noteId = firstText(run.noteId, run.resultEntityId, result.noteId)
  return {
    ...run,
    id: run.id,
    taskId,
    agentId: typeof run.agentId === 'string' ? run.agentId : '',
    status: firstText(run.status)?.toUpperCase() ?? 'UNKNOWN',
    sequence: typeof run.sequence === 'number' && Number.isFinite(run.sequence) ? run.sequence : 0,
    publicMessage: firstText(run.publicMessage),
    cancelRequested: run.cancelRequested === true,
    cancelReason: firstText(objectOrEmpty(run.publicContract).cancelReason, run.cancelReason),
    inputRequestId: firstText(run.inputRequestId) ?? inputRequest?.id ?? null,
    inputRequest,
    noteId,
    resultEntityId: firstText(run.resultEntityId) ?? noteId,
    resultEntityType: firstText(run.resultEntityType) ?? (noteId === null ? null : 'NOTE'),
    resultUrl: firstText(run.resultUrl, run.url, result.url),
  }
}

/** The run that a change of another record, or a socket event, brings along. */
export const getTaskRunFromSyncPayload = (
  payload: unknown,
  context?: TaskRunContext,
): TaskRun | null =>
  isRecord(payload) ? normalizeTaskRun(payload.taskRun ?? payload.run, context) : null

// Keeping one state out of many copies

/** How long copies that still ask an answered question are held back. */
const ACKNOWLEDGEMENT_MS = 30_000

const namedRequestId = (run: TaskRun) => run.inputRequest?.id ?? run.inputRequestId

interface MergeTaskRunOptions {
  /** Milliseconds on this device's clock. */
  now: number
  /** A copy with the same sequence is no news; for the socket, which repeats itself. */
  requireNewerSequence?: boolean
}

/** The held run itself when the copy that arrived brings nothing new, else both in one. */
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
    const stillAsksAnswered =
      acknowledgedId !== null &&
      requestId === acknowledgedId &&
      next.sequence <= previous.sequence &&
      now - (previous.inputAcknowledgedAt ?? 0) < ACKNOWLEDGEMENT_MS
    if (stillAsksAnswered) return previous
  }

  const status = next.status.toUpperCase()
  const known = previous?.inputRequest
  const asksAnew = requestId !== null && requestId !== acknowledgedId
  return {
    ...previous,
    ...next,
    status,
    inputRequest:
      next.inputRequest ??
      (known && next.inputRequestId !== null && known.id === next.inputRequestId ? known : null),
    lastActiveStatus: WORKING_STATUSES.includes(status)
      ? status
      : (previous?.lastActiveStatus ?? next.lastActiveStatus ?? null),
    acknowledgedInputRequestId: asksAnew
      ? null
      : (acknowledgedId ?? next.acknowledgedInputRequestId ?? null),
    inputAcknowledgedAt: asksAnew
      ? null
      : (previous?.inputAcknowledgedAt ?? next.inputAcknowledgedAt ?? null),
  }
}

/** The run right after the user answered, until the service reports how it goes on. */
export function acknowledgeTaskRunInput(
  run: TaskRun,
  inputRequestId: string,
  now: number,
): TaskRun {
  const status = run.lastActiveStatus?.toUpperCase()
  const hasStopped =
    !status || isWaiting(status) || ['FAILED', 'CANCELLED', 'COMPLETED'].includes(status)
  return {
    ...run,
    status: hasStopped ? 'WORKING' : status,
    requiresInput: false,
    inputRequest: null,
    inputRequestId: null,
    acknowledgedInputRequestId: inputRequestId,
    inputAcknowledgedAt: now,
  }
}

// Calls to the service

const runPath = (runId: string) => `/task-runs/${encodeURIComponent(runId)}`

const NO_REQUEST = {requiresInput: false, inputRequest: null, inputRequestId: null}

/** A reply that is a run, or a bare status that is laid onto the run held here. */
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

/** The service may echo the answered request, which is no run. */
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

/** Gives a task to an agent. `task` is the service's record of it, when the reply holds one. */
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

// The socket

export const TASK_RUN_UPDATED_EVENT = 'TASK_RUN_UPDATED'

interface EventSource {
  on: (event: string, listener: (payload: unknown) => void) => unknown
  off: (event: string, listener: (payload: unknown) => void) => unknown
}

/** Calls the handler for each run that the socket reports. Returns how to stop. */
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
