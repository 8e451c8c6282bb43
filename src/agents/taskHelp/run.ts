import {isRecord} from '@/auth/api/errors'
import type {
  TaskRunInputOption,
  TaskRunInputQuestion,
  TaskRunInputRequest,
} from '@/data/model/aiTypes'
import {type Fields, objectOrEmpty, findFirstText, readEach} from '@/data/replyFields'
import {normalizeTaskHelpStatus, type TaskHelpStatus} from './taskHelpStatus'

/** Parses task-help runs from replies and socket events, whose field names vary. */

export interface TaskHelpStep {
  id: string
  title: string
  description: string | null
  /** IDs of other steps that come first. */
  dependsOn: readonly string[]
}

export interface ProposedSubtask extends TaskHelpStep {
  order: number | null
  selectedByDefault: boolean
}

export interface TaskHelpSource {
  id: string
  title: string
  url: string | null
}

interface TaskHelpResult {
  explanation: string | null
  approach: string | null
  plan: readonly TaskHelpStep[]
  proposedSubtasks: readonly ProposedSubtask[]
  criteria: readonly string[]
  warnings: readonly string[]
  sources: readonly TaskHelpSource[]
}

export interface TaskHelpRun {
  id: string | null
  taskId: string | null
  inputRequestId: string | null
  /** Increases with each change of the run. */
  revision: number | null
  status: TaskHelpStatus
  /** Progress message from the service. */
  publicMessage: string | null
  inputRequest: TaskRunInputRequest | null
  result: TaskHelpResult | null
  errorMessage: string | null
  createdSubtaskCount: number | null
  updatedAt: string | null
}

/** Reply to a request that answers or cancels the run. */
export interface TaskHelpCommandResult {
  accepted: boolean
  runId: string | null
  revision: number | null
  runStatus: TaskHelpStatus | null
}

const firstPresent = (...values: unknown[]): unknown =>
  values.find(value => value !== null && value !== undefined)

const finiteOrNull = (value: unknown) =>
  typeof value === 'number' && Number.isFinite(value) ? value : null

const readTexts = (value: unknown): string[] => [
  ...new Set(readEach(value, item => findFirstText(item))),
]

// Questions

function readOption(value: unknown): TaskRunInputOption | null {
  const {id, label, title, name, value: ownValue} = objectOrEmpty(value)
  const shown = findFirstText(value, label, title, name, ownValue)
  return shown === null ? null : {id: findFirstText(id), label: shown}
}

function readQuestion(value: unknown): TaskRunInputQuestion | null {
  const question = objectOrEmpty(value)
  const id = findFirstText(question.id)
  const text = findFirstText(question.text, question.label, question.question, question.title)
  if (id === null || text === null) return null
  return {
    id,
    text,
    type: findFirstText(question.type, question.kind),
    required: question.required === true,
    placeholder: findFirstText(question.placeholder),
    allowSkip: question.allowSkip === true,
    multiple: question.multiple === true,
    allowMultiple: question.allowMultiple === true,
    selectionMode: findFirstText(question.selectionMode),
    selectionType: findFirstText(question.selectionType),
    options: readEach(question.options, readOption),
  }
}

function readInputRequest(run: Fields): TaskRunInputRequest | null {
  const request = [run.clarification, run.inputRequest, run.input_request].find(isRecord) ?? {}
  const questions = readEach(
    firstPresent(request.questions, run.questions, run.clarificationQuestions),
    readQuestion,
  )
  const id = findFirstText(
    request.id,
    request.inputRequestId,
    request.requestId,
    run.inputRequestId,
    run.input_request_id,
    run.id,
  )
  if (questions.length === 0 || id === null) return null
  return {
    id,
    type: findFirstText(request.type),
    message: findFirstText(request.message, run.message),
    text: findFirstText(request.text),
    prompt: findFirstText(request.prompt),
    title: findFirstText(request.title),
    freeResponsePlaceholder: findFirstText(
      request.freeResponsePlaceholder,
      run.freeResponsePlaceholder,
    ),
    questions,
  }
}

// The result

/** Returns the entry's ID, or else one made from its position in the list. */
const createId = (item: Fields, kind: string, index: number) =>
  findFirstText(item.id) ?? `${kind}-${index + 1}`

const readDependencies = (item: Fields) =>
  readTexts(firstPresent(item.dependsOn, item.dependencies))

function readStep(value: unknown, index: number): TaskHelpStep | null {
  const item = objectOrEmpty(value)
  const title = findFirstText(value, item.title, item.text, item.label)
  if (title === null) return null
  return {
    id: createId(item, 'plan', index),
    title,
    description: findFirstText(item.description),
    dependsOn: readDependencies(item),
  }
}

function readSubtask(value: unknown, index: number): ProposedSubtask | null {
  const item = objectOrEmpty(value)
  const title = findFirstText(value, item.title, item.text, item.label, item.description)
  if (title === null) return null
  return {
    id: createId(item, 'subtask', index),
    title,
    description: findFirstText(item.description),
    dependsOn: readDependencies(item),
    order: finiteOrNull(item.order),
    selectedByDefault: item.selectedByDefault !== false,
  }
}

function readSource(value: unknown, index: number): TaskHelpSource | null {
  const item = objectOrEmpty(value)
  const title = findFirstText(value, item.title, item.label, item.url)
  return title === null
    ? null
    : {id: createId(item, 'source', index), title, url: findFirstText(item.url)}
}

/** Sorts by `order`, or by the position in the list if there is none. */
const sortSubtasks = (subtasks: readonly ProposedSubtask[]) =>
  subtasks
    .map((subtask, index) => ({subtask, key: subtask.order ?? index}))
    .sort((one, other) => one.key - other.key)
    .map(({subtask}) => subtask)

function readResult(run: Fields): TaskHelpResult | null {
  const source = [run.preview, run.result].find(isRecord) ?? run
  const approach = findFirstText(source.approach)
  const plan = firstPresent(
    source.plan,
    source.orderedPlan,
    source.nextSteps,
    source.recommendations,
    // `approach` is either a text or the plan itself.
    source.approach,
  )
  const subtasks = firstPresent(
    source.proposedSubtasks,
    source.proposed_subtasks,
    source.suggestedSubtasks,
    source.suggestedTasks,
    source.steps,
  )
  const result = {
    explanation: findFirstText(source.explanation, source.summary),
    approach,
    plan: readEach(plan, readStep),
    proposedSubtasks: sortSubtasks(readEach(subtasks, readSubtask)),
    criteria: readTexts(
      firstPresent(source.criteria, source.acceptanceCriteria, source.doneCriteria),
    ),
    warnings: readTexts(firstPresent(source.warnings, source.risks)),
    sources: readEach(source.sources, readSource),
  }
  return Object.values(result).some(content => content !== null && content.length > 0)
    ? result
    : null
}

// Replies

export function normalizeTaskHelpResponse(payload: unknown): TaskHelpRun {
  const outer = objectOrEmpty(payload)
  const envelope = isRecord(outer.data) ? outer.data : outer
  const run = [envelope.run, envelope.taskHelpRun].find(isRecord) ?? envelope
  const inputRequest = readInputRequest(run)
  const status = normalizeTaskHelpStatus(run.status)
  return {
    id: findFirstText(run.id, run.runId),
    taskId: findFirstText(run.taskId, envelope.taskId, outer.taskId),
    inputRequestId: findFirstText(run.inputRequestId) ?? inputRequest?.id ?? null,
    revision: finiteOrNull(firstPresent(run.revision, run.sequence)),
    status: inputRequest && status === 'UNDERSTANDING' ? 'WAITING_FOR_INPUT' : status,
    publicMessage: findFirstText(run.publicMessage),
    inputRequest,
    result: readResult(run),
    errorMessage: findFirstText(run.errorMessage, run.error, run.blockedReason),
    createdSubtaskCount: finiteOrNull(run.createdSubtaskCount),
    updatedAt: findFirstText(run.updatedAt),
  }
}

export function normalizeTaskHelpCommandResult(payload: unknown): TaskHelpCommandResult {
  const reply = objectOrEmpty(payload)
  const runStatus = findFirstText(reply.runStatus, reply.status_run)
  return {
    accepted: [null, 'accepted', 'ok'].includes(findFirstText(reply.status)?.toLowerCase() ?? null),
    runId: findFirstText(reply.runId),
    revision: finiteOrNull(reply.revision),
    runStatus: runStatus === null ? null : normalizeTaskHelpStatus(runStatus),
  }
}
