/**
 * Agents at work. There is no model behind them: a run goes through its stages as time passes, asks when
 * the task has no description, and ends with a note, or fails when its agent has been deleted. It moves on
 * when somebody reads, and with each tick.
 */
import type {ServiceModule, ServiceContext} from '../types'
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
import {questionsFor, runNews, sampleResult} from './taskRunSample'
import {DAY, SECOND} from './time'
import {createRecordSerializers, runOf} from './recordSerializers'
import {createRecord, updateRecord} from './write'

const stages: Record<string, {lastsMs: number; next: string}> = {
  QUEUED: {lastsMs: 2 * SECOND, next: 'PREPARING'},
  PREPARING: {lastsMs: 4 * SECOND, next: 'WORKING'},
  WORKING: {lastsMs: 8 * SECOND, next: 'REVIEWING'},
  REVIEWING: {lastsMs: 5 * SECOND, next: 'IMPROVING'},
  IMPROVING: {lastsMs: 4 * SECOND, next: 'COMPLETED'},
  NEEDS_INPUT: {lastsMs: DAY, next: 'CANCELLED'},
}

interface Run extends Fields {
  id: string
  taskId: string
  agentId: string
  userId: string
  status: string
  sequence: number
  /** When it leaves its present stage; nothing once it has ended. */
  dueAt: number | null
  inputRequest: string | null
  answer: string | null
  noteId: string | null
  cancelReason: string | null
}

const readRun = ({db}: ServiceContext, runId: string) => {
  const row = db.prepare('SELECT * FROM task_runs WHERE id = ?').get(runId)
  return row && ({...row} as unknown as Run)
}

/** Keeps the run's next state and shows it to everybody who sees the task. */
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
  context.push(getUserIdsWithAccess(context.db, task), 'TASK_RUN_UPDATED', {taskRun: runOf(saved)})
  return saved
}

const agentOf = ({db}: ServiceContext, {agentId}: Run) =>
  db.prepare('SELECT id, name, avatar FROM ai_agents WHERE id = ?').get(agentId)

function writeResult(context: ServiceContext, run: Run, task: StoredRecord) {
  const answers = run.answer === null ? [] : (JSON.parse(run.answer) as string[])
  const agent = agentOf(context, run)
  const agentName = stringOrEmpty(agent?.name) || 'Tandeo'
  return createRecord(context, {
    kind: 'note',
    id: context.newId(),
    workspaceId: task.workspaceId,
    fields: {
      ...sampleResult(context.locale, {title: String(task.fields.title), agentName, answers}),
      agent: agent ? {...agent} : null,
    },
  })
}

/** The run as it enters a status, with what belongs to it there. */
function enter(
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
    inputRequest: status === 'NEEDS_INPUT' ? JSON.stringify(questionsFor(context)) : null,
    cancelReason: status === 'CANCELLED' ? 'INPUT_TIMED_OUT' : null,
    noteId: status === 'COMPLETED' ? writeResult(context, run, task).id : null,
  }
}

function nextState(context: ServiceContext, run: Run, task: StoredRecord): Run {
  if (!agentOf(context, run)) return enter(context, run, task, 'FAILED', null)
  const isAsking =
    run.status === 'PREPARING' &&
    run.answer === null &&
    !stringOrEmpty(task.fields.description).trim()
  const status = isAsking ? 'NEEDS_INPUT' : stages[run.status]!.next
  const lastsMs = stages[status]?.lastsMs
  return enter(context, run, task, status, lastsMs === undefined ? null : run.dueAt! + lastsMs)
}

/** Keeps the next state and tells everybody of it. */
function moveOn(context: ServiceContext, next: Run, task: StoredRecord) {
  const run = saveRun(context, next, task)
  if (run.dueAt === null) {
    const noteId = run.noteId ?? task.fields.noteId
    updateRecord(context, task, {fields: {...task.fields, noteId, currentTaskRunId: null}})
  }
  const news = runNews[context.locale][run.status]
  if (news !== undefined) {
    notify(context, run.userId, {
      type: 'ai',
      title: news,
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
    // An agent may do no more than whoever has set it to work.
    if (!hasPermission({db: context.db, userId: run.userId}, 'edit', task)) {
      stopRun(context, run, task)
      return
    }
    run = moveOn(context, nextState(context, run, task), task)
  }
}

function stopRun(context: ServiceContext, run: Run, task: StoredRecord) {
  saveRun(context, cancelled(run, 'USER_CANCELLED'), task)
  if (task.fields.currentTaskRunId !== run.id) return
  const fields = {...task.fields, currentTaskRunId: null}
  updateRecord({...context, userId: ''}, task, {fields})
}

/** Nobody is left to hear the answer, so that the question ends now and not after a day. */
export function endRunsWithoutAgent({db, now}: ServiceContext) {
  db.prepare(
    `UPDATE task_runs SET dueAt = ?
      WHERE dueAt IS NOT NULL AND agentId NOT IN (SELECT id FROM ai_agents)`,
  ).run(now())
}

/** For when an account has lost rights in a project: its agents stop where it may no longer work itself. */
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
  /** Any that the app knows, also those that no run here gets into by itself. */
  status: string
  cancelReason?: string
  /** Stops for the user without a question. */
  asksNothing?: boolean
}

/** For tests: puts a run into a state, in which it stays until the user acts or the next call. */
export function putRun(
  context: ServiceContext,
  {runId, status, cancelReason, asksNothing}: RunState,
) {
  const run = readRun(context, runId)
  const task = run && findRecord(context.db, 'task', run.taskId)
  if (!run || !task) throw localizedError(context, 404, 'notFound')
  const isOver = ['COMPLETED', 'FAILED', 'CANCELLED'].includes(status)
  const state = enter(context, run, task, status, isOver ? null : Number.MAX_SAFE_INTEGER)
  const changed = {
    ...state,
    ...(cancelReason !== undefined && {cancelReason}),
    ...(asksNothing && {inputRequest: null}),
  }
  return runOf(moveOn(context, changed, task))
}

/** Moves the account's runs on to where they are by now. */
export function advanceRuns(context: ServiceContext) {
  const due = context.db
    .prepare('SELECT * FROM task_runs WHERE userId = ? AND dueAt <= ?')
    .all(context.userId, context.now())
  for (const row of due) advance(context, {...row} as unknown as Run)
}

function advanceEverybodysRuns({db, now}: ServiceContext) {
  const owners = db.prepare('SELECT DISTINCT userId FROM task_runs WHERE dueAt <= ?').all(now())
  return owners.map(
    ({userId}) =>
      (context: ServiceContext) =>
        advanceRuns(contextForUser(context, userId as string)),
  )
}

const cancelled = (run: Run, cancelReason: string): Run => ({
  ...run,
  status: 'CANCELLED',
  dueAt: null,
  inputRequest: null,
  cancelReason,
})

const currentRunOf = (context: ServiceContext, {fields}: StoredRecord) => {
  const run =
    typeof fields.currentTaskRunId === 'string'
      ? readRun(context, fields.currentTaskRunId)
      : undefined
  return run?.dueAt === null ? undefined : run
}

export function endRunOf(context: ServiceContext, task: StoredRecord, cancelReason: string) {
  const run = currentRunOf(context, task)
  if (run) saveRun(context, cancelled(run, cancelReason), task)
}

/** An agent works for whoever made it, and in the projects that it was attached to. */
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

/** Starts the agent. While it's already at work on the task, the same request gets the same run. */
export function assignToAgent(context: ServiceContext, task: StoredRecord, agentId: string) {
  requireAiConsent(context)
  requireAgent(context, agentId, task.workspaceId)
  const current = currentRunOf(context, task)
  if (current?.agentId === agentId) {
    return {task: createRecordSerializers(context).task(task), run: runOf(current)}
  }
  endRunOf(context, task, 'TASK_ASSIGNMENT_CHANGED')
  const run = saveRun(
    context,
    {
      id: context.newId(),
      taskId: task.id,
      agentId,
      userId: context.userId,
      status: 'QUEUED',
      sequence: 0,
      dueAt: context.now() + stages.QUEUED!.lastsMs,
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
  return {task: createRecordSerializers(context).task(assigned), run: runOf(run)}
}

/** What the user answered, as lines for the note. */
function answersOf(run: Run, body: Fields) {
  const request = JSON.parse(run.inputRequest!) as ReturnType<typeof questionsFor>
  const lines = (Array.isArray(body.answers) ? body.answers : []).filter(isObject).map(answer => {
    const question = request.questions.find(({id}) => id === answer.questionId)
    const option = question?.options.find(({id}) => id === answer.selectedOptionId)
    return [option?.label, answer.text].filter(part => typeof part === 'string').join('. ')
  })
  return [...lines, body.freeResponse].filter(line => typeof line === 'string' && line.trim())
}

export const taskRuns: ServiceModule = {
  tick: advanceEverybodysRuns,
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
      handle(context) {
        advanceRuns(context)
        const run = readRun(context, context.params.id!)
        if (!run) throw localizedError(context, 404, 'notFound')
        requireReadableRecord(context, 'task', run.taskId)
        return runOf(run)
      },
    },
    {
      method: 'POST',
      path: '/task-runs/:id/input',
      handle(context) {
        requireAiConsent(context)
        advanceRuns(context)
        const run = readRun(context, context.params.id!)
        if (!run) throw localizedError(context, 404, 'notFound')
        const task = requireEditableRecord(context, 'task', run.taskId)
        const body = objectOrEmpty(context.request.body)
        if (runOf(run).inputRequestId !== body.inputRequestId || run.inputRequest === null) {
          throw localizedError(context, 409, 'inputExpired')
        }
        const answered = {
          ...run,
          status: 'WORKING',
          dueAt: context.now() + stages.WORKING!.lastsMs,
          inputRequest: null,
          answer: JSON.stringify(answersOf(run, body)),
        }
        return runOf(saveRun(context, answered, task))
      },
    },
    {
      method: 'POST',
      path: '/task-runs/:id/cancel',
      handle(context) {
        advanceRuns(context)
        const run = readRun(context, context.params.id!)
        if (!run) throw localizedError(context, 404, 'notFound')
        const task = requireEditableRecord(context, 'task', run.taskId)
        if (run.dueAt === null) return runOf(run)
        endRunOf(context, task, 'USER_CANCELLED')
        updateRecord(context, task, {fields: {...task.fields, currentTaskRunId: null}})
        return runOf(readRun(context, run.id)!)
      },
    },
  ],
}
