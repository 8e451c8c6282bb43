/**
 * Runs of agents. There is no AI: a run changes its state with time, asks questions if the task has no
 * description, and ends with a sample note, or fails if its agent was deleted. Its state is updated by
 * requests and by each tick.
 */
import type {RequestContext, ServiceModule, ServiceContext} from '../types'
import {
  getUserIdsWithAccess,
  requireEditableRecord,
  hasPermission,
  requireReadableRecord,
  requireAiConsent,
  getWorkspaceRole,
} from './access'
import {notify} from '../notifications'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {contextForUser} from './contextForUser'
import {localizedError} from './localizedErrors'
import {type Fields, findRecord, type StoredRecord} from './table'
import {createQuestions, runNotificationTitles, createSampleResult} from './taskRunSample'
import {DAY, SECOND} from './time'
import {createRecordSerializers, serializeRun} from './recordSerializers'
import {createRecord, updateRecord} from './write'

const stages: Record<string, {durationMs: number; next: string}> = {
  QUEUED: {durationMs: 2 * SECOND, next: 'PREPARING'},
  PREPARING: {durationMs: 4 * SECOND, next: 'WORKING'},
  WORKING: {durationMs: 8 * SECOND, next: 'REVIEWING'},
  REVIEWING: {durationMs: 5 * SECOND, next: 'IMPROVING'},
  IMPROVING: {durationMs: 4 * SECOND, next: 'COMPLETED'},
  NEEDS_INPUT: {durationMs: DAY, next: 'CANCELLED'},
}

interface Run extends Fields {
  id: string
  taskId: string
  agentId: string
  userId: string
  status: string
  sequence: number
  /** When the run changes to its next state, or null if it has ended. */
  dueAt: number | null
  inputRequest: string | null
  answer: string | null
  noteId: string | null
  cancelReason: string | null
}

const findRun = ({db}: ServiceContext, runId: string) => {
  const row = db.prepare('SELECT * FROM task_runs WHERE id = ?').get(runId)
  return row && ({...row} as unknown as Run)
}

/** Stores the run's next state and pushes it to everybody who sees the task. */
function saveRun(context: ServiceContext, run: Run, task: StoredRecord) {
  const saved = {...run, sequence: run.sequence + 1}
  context.db
    .prepare(
      `INSERT OR REPLACE INTO task_runs
        (id, taskId, agentId, userId, status, sequence, dueAt, inputRequest, answer, noteId, cancelReason)
        VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
    )
    .run(
      saved.id,
      saved.taskId,
      saved.agentId,
      saved.userId,
      saved.status,
      saved.sequence,
      saved.dueAt,
      saved.inputRequest,
      saved.answer,
      saved.noteId,
      saved.cancelReason,
    )
  context.push(getUserIdsWithAccess(context.db, task), 'TASK_RUN_UPDATED', {
    taskRun: serializeRun(saved),
  })
  return saved
}

const findAgent = ({db}: ServiceContext, {agentId}: Run) =>
  db.prepare('SELECT id, name, avatar FROM ai_agents WHERE id = ?').get(agentId)

function writeResult(context: ServiceContext, run: Run, task: StoredRecord) {
  const answers = run.answer === null ? [] : (JSON.parse(run.answer) as string[])
  const agent = findAgent(context, run)
  const agentName = stringOrEmpty(agent?.name) || 'Tandeo'
  return createRecord(context, {
    kind: 'note',
    id: context.newId(),
    workspaceId: task.workspaceId,
    fields: {
      ...createSampleResult(context.locale, {title: String(task.fields.title), agentName, answers}),
      agent: agent ? {...agent} : null,
    },
  })
}

/** Returns the run in a new state, with the question, result or reason that belongs to it. */
function createState(
  context: ServiceContext,
  run: Run,
  task: StoredRecord,
  status: string,
  dueAt: number | null,
) {
  return {
    ...run,
    status,
    dueAt,
    inputRequest: status === 'NEEDS_INPUT' ? JSON.stringify(createQuestions(context)) : null,
    cancelReason: status === 'CANCELLED' ? 'INPUT_TIMED_OUT' : null,
    noteId: status === 'COMPLETED' ? writeResult(context, run, task).id : null,
  }
}

function nextState(context: ServiceContext, run: Run, task: StoredRecord): Run {
  if (!findAgent(context, run)) return createState(context, run, task, 'FAILED', null)
  const needsAnswers =
    run.status === 'PREPARING' &&
    run.answer === null &&
    !stringOrEmpty(task.fields.description).trim()
  const status = needsAnswers ? 'NEEDS_INPUT' : stages[run.status]!.next
  const durationMs = stages[status]?.durationMs
  return createState(
    context,
    run,
    task,
    status,
    durationMs === undefined ? null : run.dueAt! + durationMs,
  )
}

/** Saves the new state, updates the task, and notifies the user. */
function applyState(context: ServiceContext, next: Run, task: StoredRecord) {
  const run = saveRun(context, next, task)
  if (run.dueAt === null) {
    const noteId = run.noteId ?? task.fields.noteId
    updateRecord(context, task, {fields: {...task.fields, noteId, currentTaskRunId: null}})
  }
  const title = runNotificationTitles[context.locale][run.status]
  if (title !== undefined) {
    notify(context, run.userId, {
      type: 'ai',
      title,
      message: String(task.fields.title),
      sourceType: 'task',
      sourceId: task.id,
      data: {taskId: task.id, runId: run.id, status: run.status, noteId: run.noteId},
    })
  }
  return run
}

function advance(context: ServiceContext, due: Run) {
  let run = due
  while (run.dueAt !== null && run.dueAt <= context.now()) {
    const task = findRecord(context.db, 'task', run.taskId)
    if (!task || task.deletedAt !== null) {
      context.db.prepare('DELETE FROM task_runs WHERE id = ?').run(run.id)
      return
    }
    // An agent has the permissions of the user who assigned it.
    if (!hasPermission({db: context.db, userId: run.userId}, 'edit', task)) {
      stopRun(context, run, task)
      return
    }
    run = applyState(context, nextState(context, run, task), task)
  }
}

function stopRun(context: ServiceContext, run: Run, task: StoredRecord) {
  const stopped = saveRun(context, cancelled(run, 'USER_CANCELLED'), task)
  if (task.fields.currentTaskRunId === run.id) {
    const fields = {...task.fields, currentTaskRunId: null}
    updateRecord({...context, userId: ''}, task, {fields})
  }
  return stopped
}

/**
 * Makes the runs of deleted agents due, so that they fail now. A run that waits for an answer would otherwise
 * last a day.
 */
export function failRunsOfDeletedAgents({db, now}: ServiceContext) {
  db.prepare(
    `UPDATE task_runs SET dueAt = ?
      WHERE dueAt IS NOT NULL AND agentId NOT IN (SELECT id FROM ai_agents)`,
  ).run(now())
}

/** Cancels the runs of a user's agents on tasks that the user can no longer edit. */
export function cancelUnauthorizedTaskRuns(context: ServiceContext, userId: string) {
  const {db} = context
  const rows = db
    .prepare('SELECT * FROM task_runs WHERE userId = ? AND dueAt IS NOT NULL')
    .all(userId)
  for (const row of rows) {
    const run = {...row} as unknown as Run
    const task = findRecord(db, 'task', run.taskId)
    if (task?.deletedAt === null && !hasPermission({db, userId}, 'edit', task))
      stopRun(context, run, task)
  }
}

export interface RunState {
  runId: string
  /** Any status that the app supports, even those that no run reaches by itself. */
  status: string
  cancelReason?: string
  /** Pauses the run without a question. */
  asksNothing?: boolean
}

/** For tests: sets a run's state, which doesn't change until the user acts or the next call. */
export function setRunState(
  context: ServiceContext,
  {runId, status, cancelReason, asksNothing}: RunState,
) {
  const run = findRun(context, runId)
  const task = run && findRecord(context.db, 'task', run.taskId)
  if (!run || !task) throw localizedError(context, 404, 'notFound')
  const isFinal = ['COMPLETED', 'FAILED', 'CANCELLED'].includes(status)
  const state = createState(context, run, task, status, isFinal ? null : Number.MAX_SAFE_INTEGER)
  const changed = {
    ...state,
    ...(cancelReason !== undefined && {cancelReason}),
    ...(asksNothing && {inputRequest: null}),
  }
  return serializeRun(applyState(context, changed, task))
}

/** Updates the states of the user's runs. */
export function advanceDueTaskRuns(context: ServiceContext) {
  const due = context.db
    .prepare('SELECT * FROM task_runs WHERE userId = ? AND dueAt <= ?')
    .all(context.userId, context.now())
  for (const row of due) advance(context, {...row} as unknown as Run)
}

function findDueRuns({db, now}: ServiceContext) {
  const owners = db.prepare('SELECT DISTINCT userId FROM task_runs WHERE dueAt <= ?').all(now())
  return owners.map(
    ({userId}) =>
      (context: ServiceContext) =>
        advanceDueTaskRuns(contextForUser(context, userId as string)),
  )
}

const cancelled = (run: Run, cancelReason: string): Run => ({
  ...run,
  status: 'CANCELLED',
  dueAt: null,
  inputRequest: null,
  cancelReason,
})

const findCurrentRun = (context: ServiceContext, {fields}: StoredRecord) => {
  const run =
    typeof fields.currentTaskRunId === 'string'
      ? findRun(context, fields.currentTaskRunId)
      : undefined
  return run?.dueAt === null ? undefined : run
}

export function cancelCurrentRun(
  context: ServiceContext,
  task: StoredRecord,
  cancelReason: string,
) {
  const run = findCurrentRun(context, task)
  if (run) saveRun(context, cancelled(run, cancelReason), task)
}

/** Throws unless the agent belongs to the user or to the workspace. */
function requireAgent(context: ServiceContext, agentId: string, workspaceId: string | null) {
  const agent = context.db.prepare('SELECT ownerId FROM ai_agents WHERE id = ?').get(agentId)
  const isAttached =
    workspaceId !== null &&
    getWorkspaceRole(context.db, workspaceId, context.userId) !== undefined &&
    context.db
      .prepare('SELECT 1 FROM ai_agent_workspaces WHERE agentId = ? AND workspaceId = ?')
      .get(agentId, workspaceId)
  if (!agent || (agent.ownerId !== context.userId && !isAttached)) {
    throw localizedError(context, 404, 'notFound')
  }
}

/** Assigns the task to the agent. If the agent is already working on it, returns the current run. */
export function assignToAgent(context: ServiceContext, task: StoredRecord, agentId: string) {
  requireAiConsent(context)
  requireAgent(context, agentId, task.workspaceId)
  const current = findCurrentRun(context, task)
  if (current?.agentId === agentId) {
    return {task: createRecordSerializers(context).task(task), run: serializeRun(current)}
  }
  cancelCurrentRun(context, task, 'TASK_ASSIGNMENT_CHANGED')
  const run = saveRun(
    context,
    {
      id: context.newId(),
      taskId: task.id,
      agentId,
      userId: context.userId,
      status: 'QUEUED',
      sequence: 0,
      dueAt: context.now() + stages.QUEUED!.durationMs,
      inputRequest: null,
      answer: null,
      noteId: null,
      cancelReason: null,
    },
    task,
  )
  const assigned = updateRecord(context, task, {
    fields: {
      ...task.fields,
      assigneeId: null,
      assigneeAgentId: agentId,
      agentRunId: run.id,
      currentTaskRunId: run.id,
    },
  })
  return {task: createRecordSerializers(context).task(assigned), run: serializeRun(run)}
}

/** Returns the user's answers as lines of the result note. */
function parseAnswers(run: Run, body: Fields) {
  const request = JSON.parse(run.inputRequest!) as ReturnType<typeof createQuestions>
  const lines = (Array.isArray(body.answers) ? body.answers : []).filter(isObject).map(answer => {
    const question = request.questions.find(({id}) => id === answer.questionId)
    const option = question?.options.find(({id}) => id === answer.selectedOptionId)
    return [option?.label, answer.text].filter(part => typeof part === 'string').join('. ')
  })
  return [...lines, body.freeResponse].filter(line => typeof line === 'string' && line.trim())
}

function requireRun(context: RequestContext, read: typeof requireReadableRecord) {
  advanceDueTaskRuns(context)
  const run = findRun(context, context.params.id!)
  if (!run) throw localizedError(context, 404, 'notFound')
  return {run, task: read(context, 'task', run.taskId)}
}

export const taskRuns: ServiceModule = {
  tick: findDueRuns,
  schema: `
    CREATE TABLE IF NOT EXISTS task_runs (
      id TEXT PRIMARY KEY, taskId TEXT NOT NULL, agentId TEXT NOT NULL,
      userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      status TEXT NOT NULL, sequence INTEGER NOT NULL, dueAt INTEGER,
      inputRequest TEXT, answer TEXT, noteId TEXT, cancelReason TEXT
    );
    CREATE INDEX IF NOT EXISTS task_runs_by_user ON task_runs (userId, dueAt);
  `,
  routes: [
    {
      method: 'GET',
      path: '/task-runs/:id',
      handle: context => serializeRun(requireRun(context, requireReadableRecord).run),
    },
    {
      method: 'POST',
      path: '/task-runs/:id/input',
      handle(context) {
        requireAiConsent(context)
        const {run, task} = requireRun(context, requireEditableRecord)
        const body = objectOrEmpty(context.request.body)
        if (serializeRun(run).inputRequestId !== body.inputRequestId || run.inputRequest === null) {
          throw localizedError(context, 409, 'inputExpired')
        }
        const answered = {
          ...run,
          status: 'WORKING',
          dueAt: context.now() + stages.WORKING!.durationMs,
          inputRequest: null,
          answer: JSON.stringify(parseAnswers(run, body)),
        }
        return serializeRun(saveRun(context, answered, task))
      },
    },
    {
      method: 'POST',
      path: '/task-runs/:id/cancel',
      handle(context) {
        const {run, task} = requireRun(context, requireEditableRecord)
        return serializeRun(run.dueAt === null ? run : stopRun(context, run, task))
      },
    },
  ],
}
