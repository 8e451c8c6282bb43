/**
 * Task help. A run changes its state with time, asks questions if the task has no description, and ends with
 * a plan and proposed subtasks. Its state is updated by requests and by each tick.
 */
import {serviceError} from '../serviceError'
import {notify} from '../notifications'
import {parseLocale} from '../callerInfo'
import type {RequestContext, ServiceModule, ServiceLocale, ServiceContext} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {
  getUserIdsWithAccess,
  requireEditableRecord,
  hasPermission,
  requireReadableRecord,
  requireAiConsent,
} from './access'
import {contextForUser} from './contextForUser'
import {localizedError} from './localizedErrors'
import {type Fields, findRecord, type StoredRecord} from './table'
import {helpTexts, type Question, createSamplePlan} from './taskHelpSample'
import {DAY, toIsoString, SECOND} from './time'
import {updateRecord} from './write'

const stages: Record<string, {durationMs: number; next: string}> = {
  understanding: {durationMs: 3 * SECOND, next: 'planning'},
  clarification: {durationMs: DAY, next: 'cancelled'},
  planning: {durationMs: 5 * SECOND, next: 'reviewing'},
  reviewing: {durationMs: 4 * SECOND, next: 'ready'},
}

interface HelpRun {
  id: string
  taskId: string
  userId: string
  locale: ServiceLocale
  status: string
  revision: number
  /** When the run changes to its next state, or null if it has ended. */
  dueAt: number | null
  details: HelpDetails
}

interface HelpDetails {
  publicMessage?: string | null
  clarification?: {id: string; message: string; questions: Question[]} | null
  answers?: string[]
  preview?: Fields | null
  errorMessage?: string | null
  updatedAt?: string
}

export interface HelpState extends HelpDetails {
  runId: string
  status: string
}

const isActive = ({status}: {status?: unknown}) => Object.hasOwn(stages, String(status))

const parseRun = (row: Fields | undefined) =>
  row && ({...row, details: JSON.parse(row.details as string) as HelpDetails} as unknown as HelpRun)

const findRun = ({db}: Pick<ServiceContext, 'db'>, id: string) =>
  parseRun(db.prepare('SELECT * FROM task_help_runs WHERE id = ?').get(id))

const serializeRun = ({id, taskId, status, revision, details}: HelpRun): Fields => {
  const {answers: _, ...shown} = details
  return {
    id,
    taskId,
    status,
    revision,
    inputRequestId: details.clarification?.id ?? null,
    ...shown,
  }
}

const notificationTitles: Record<string, 'questionsReady' | 'planReady' | 'failed'> = {
  clarification: 'questionsReady',
  ready: 'planReady',
  failed: 'failed',
}

function notifyOwner(context: ServiceContext, {userId, ...run}: HelpRun, task: StoredRecord) {
  const titleKey = notificationTitles[run.status]
  if (!titleKey) return
  notify(context, userId, {
    type: 'ai',
    title: helpTexts[run.locale][titleKey],
    message: String(task.fields.title),
    sourceType: 'task',
    sourceId: task.id,
    data: {
      kind: 'TASK_HELP_RUN_STATUS',
      taskId: task.id,
      runId: run.id,
      status: run.status,
      revision: run.revision,
      inputRequestId: run.details.clarification?.id,
    },
  })
}

/** Stores the run's next state, shows it on the task, and pushes it to everybody who sees the task. */
function saveRun(context: ServiceContext, run: HelpRun, task: StoredRecord): HelpRun {
  const {db, now, push} = context
  const revision = run.revision + 1
  const saved = {...run, revision, details: {...run.details, updatedAt: toIsoString(now())}}
  const {id, taskId, userId, locale, status, dueAt, details} = saved
  db.prepare(
    `INSERT OR REPLACE INTO task_help_runs
      (id, taskId, userId, locale, status, revision, dueAt, details) VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(id, taskId, userId, locale, status, revision, dueAt, JSON.stringify(details))
  const helpRun = {id, status, revision, publicMessage: details.publicMessage ?? null}
  updateRecord(context, task, {fields: {...task.fields, helpRun}})
  push(getUserIdsWithAccess(db, task), 'TASK_HELP_RUN_UPDATED', serializeRun(saved))
  return saved
}

function nextState(context: ServiceContext, run: HelpRun, task: StoredRecord): HelpRun {
  const {locale} = run
  const {answers} = run.details
  const needsAnswers =
    run.status === 'understanding' && !answers && !stringOrEmpty(task.fields.description).trim()
  const status = needsAnswers ? 'clarification' : stages[run.status]!.next
  const durationMs = stages[status]?.durationMs
  const {message, questions} = helpTexts[locale]
  return {
    ...run,
    status,
    dueAt: durationMs === undefined ? null : run.dueAt! + durationMs,
    details: {
      answers,
      clarification: needsAnswers ? {id: context.newId(), message, questions} : null,
      preview:
        status === 'ready'
          ? createSamplePlan(locale, String(task.fields.title), answers ?? [])
          : null,
    },
  }
}

function advance(context: ServiceContext, due: HelpRun) {
  let run = due
  while (run.dueAt !== null && run.dueAt <= context.now()) {
    const task = findRecord(context.db, 'task', run.taskId)
    if (!task || task.deletedAt !== null) {
      context.db.prepare('DELETE FROM task_help_runs WHERE id = ?').run(run.id)
      return
    }
    // The user who requested the help may have lost access to the task.
    if (!hasPermission({db: context.db, userId: run.userId}, 'edit', task)) {
      saveRun(context, cancelled(run), task)
      return
    }
    run = saveRun(context, nextState(context, run, task), task)
    notifyOwner(context, run, task)
  }
}

const cancelled = (run: HelpRun): HelpRun => ({
  ...run,
  status: 'cancelled',
  dueAt: null,
  details: {},
})

export function cancelUnauthorizedHelpRuns(context: ServiceContext, userId: string) {
  const {db} = context
  const rows = db
    .prepare('SELECT * FROM task_help_runs WHERE userId = ? AND dueAt IS NOT NULL')
    .all(userId)
  for (const row of rows) {
    const task = findRecord(db, 'task', row.taskId as string)
    if (task?.deletedAt === null && !hasPermission({db, userId}, 'edit', task))
      saveRun({...context, userId: ''}, cancelled(parseRun(row)!), task)
  }
}

const findDueSteps = ({db, now}: ServiceContext) =>
  db
    .prepare('SELECT * FROM task_help_runs WHERE dueAt <= ?')
    .all(now())
    .map(
      row => (context: ServiceContext) =>
        advance(contextForUser(context, row.userId as string), parseRun(row)!),
    )

function advanceAll(context: ServiceContext) {
  for (const step of findDueSteps(context)) step(context)
}

/** For tests: sets any state, which then doesn't change by itself. */
export function setTaskHelp(context: ServiceContext, {runId, status, ...details}: HelpState) {
  const run = findRun(context, runId)
  const task = run && findRecord(context.db, 'task', run.taskId)
  if (!run || !task) throw serviceError(404, `No help ${runId}`)
  const owner = contextForUser(context, run.userId)
  notifyOwner(owner, saveRun(owner, {...run, status, dueAt: null, details}, task), task)
}

/** Returns the user's answers as texts for the plan. */
function parseAnswers({questions}: {questions: readonly Question[]}, body: Fields): string[] {
  const given = (Array.isArray(body.answers) ? body.answers : []).filter(isObject)
  const lines = given.flatMap(answer => {
    const question = questions.find(({id}) => id === answer.questionId)
    const option = question?.options.find(({id}) => id === answer.selectedOptionId)
    return [option?.label, answer.text]
  })
  return [...lines, body.freeResponse].map(line => stringOrEmpty(line).trim()).filter(Boolean)
}

function requireRun(context: RequestContext, read: typeof requireReadableRecord) {
  advanceAll(context)
  const run = findRun(context, context.params.id!)
  if (!run) throw localizedError(context, 404, 'notFound')
  return {run, task: read(context, 'task', run.taskId)}
}

const toAcceptedReply = ({id, revision, status}: HelpRun) => ({
  status: 'accepted',
  runId: id,
  revision,
  runStatus: status,
})

export const taskHelp: ServiceModule = {
  tick: findDueSteps,
  schema: `
    CREATE TABLE IF NOT EXISTS task_help_runs (
      id TEXT PRIMARY KEY, taskId TEXT NOT NULL,
      userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      locale TEXT NOT NULL, status TEXT NOT NULL, revision INTEGER NOT NULL, dueAt INTEGER, details TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS task_help_runs_due ON task_help_runs (dueAt);
    CREATE INDEX IF NOT EXISTS task_help_runs_by_task ON task_help_runs (taskId);
  `,
  routes: [
    {
      method: 'POST',
      path: '/tasks/:id/help-execute',
      handle(context) {
        requireAiConsent(context)
        advanceAll(context)
        const task = requireEditableRecord(context, 'task', context.params.id!)
        const current = context.db
          .prepare('SELECT id, status FROM task_help_runs WHERE taskId = ?')
          .all(task.id)
          .find(isActive)
        if (current) {
          const message = helpTexts[context.locale].isRunning
          return {status: 409, body: {message, code: 'HELP_IS_RUNNING', runId: current.id}}
        }
        const run: HelpRun = {
          id: context.newId(),
          taskId: task.id,
          userId: context.userId,
          locale: parseLocale(objectOrEmpty(context.request.body).locale),
          status: 'understanding',
          revision: 0,
          dueAt: context.now() + stages.understanding!.durationMs,
          details: {},
        }
        return serializeRun(saveRun(context, run, task))
      },
    },
    {
      method: 'GET',
      path: '/task-help-runs/:id',
      handle: context => serializeRun(requireRun(context, requireReadableRecord).run),
    },
    {
      method: 'POST',
      path: '/task-help-runs/:id/input',
      handle(context) {
        requireAiConsent(context)
        const {run, task} = requireRun(context, requireEditableRecord)
        const body = objectOrEmpty(context.request.body)
        const {clarification} = run.details
        const isAsked = clarification && clarification.id === body.inputRequestId
        if (!isAsked || run.revision !== body.expectedRevision) {
          throw localizedError(context, 409, 'inputExpired')
        }
        const answered = {
          ...run,
          status: 'planning',
          dueAt: context.now() + stages.planning!.durationMs,
          details: {answers: parseAnswers(clarification, body)},
        }
        return toAcceptedReply(saveRun(context, answered, task))
      },
    },
    {
      method: 'POST',
      path: '/task-help-runs/:id/cancel',
      handle(context) {
        const {run, task} = requireRun(context, requireEditableRecord)
        if (!isActive(run)) throw localizedError(context, 409, 'inputExpired')
        return toAcceptedReply(saveRun(context, cancelled(run), task))
      },
    },
  ],
}
