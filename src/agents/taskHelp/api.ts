import {ApiError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import type {TaskRunInputPayload} from '@/data/model/aiTypes'
import {objectOrEmpty, findFirstText} from '@/data/replyFields'
import {getApiLocale, getDeviceTimeZone} from '@/i18n/locale'
import {
  normalizeTaskHelpCommandResult,
  normalizeTaskHelpResponse,
  type TaskHelpCommandResult,
  type TaskHelpRun,
} from './run'

interface TaskHelpStartOptions {
  locale?: string
  timezone?: string
  userMessage?: string
}

const runPath = (runId: string) => `/task-help-runs/${encodeURIComponent(runId)}`

export async function startTaskHelpRun(
  apiFetch: ApiFetch,
  taskId: string,
  {locale: givenLocale, timezone: givenZone, userMessage}: TaskHelpStartOptions = {},
): Promise<TaskHelpRun> {
  const locale = givenLocale?.trim() || getApiLocale()
  const timezone = givenZone?.trim() || getDeviceTimeZone()
  const body = {
    taskId,
    locale,
    language: locale,
    timezone,
    userContext: {timezone},
    ...(userMessage && {userMessage}),
  }
  const path = `/tasks/${encodeURIComponent(taskId)}/help-execute`
  return normalizeTaskHelpResponse(
    await apiFetch(path, {method: 'POST', body: JSON.stringify(body)}),
  )
}

export const fetchTaskHelpRun = async (apiFetch: ApiFetch, runId: string): Promise<TaskHelpRun> =>
  normalizeTaskHelpResponse(await apiFetch(runPath(runId)))

export async function submitTaskHelpInput(
  apiFetch: ApiFetch,
  runId: string,
  {
    inputRequestId,
    expectedRevision,
    answers,
    freeResponse,
    skippedQuestionIds,
  }: TaskRunInputPayload,
): Promise<TaskHelpCommandResult> {
  const body = {inputRequestId, expectedRevision, answers, freeResponse, skippedQuestionIds}
  return normalizeTaskHelpCommandResult(
    await apiFetch(`${runPath(runId)}/input`, {method: 'POST', body: JSON.stringify(body)}),
  )
}

export const cancelTaskHelpRun = async (
  apiFetch: ApiFetch,
  runId: string,
): Promise<TaskHelpCommandResult> =>
  normalizeTaskHelpCommandResult(await apiFetch(`${runPath(runId)}/cancel`, {method: 'POST'}))

// Errors

/** On a start: the task already has an active run. Otherwise: the run has changed meanwhile. */
export const TASK_HELP_ACTIVE_RUN_CONFLICT = 409

export const getTaskHelpApiErrorStatus = (error: unknown): number | null =>
  error instanceof ApiError ? error.status : null

export const isTaskHelpRevisionConflict = (error: unknown): boolean =>
  getTaskHelpApiErrorStatus(error) === TASK_HELP_ACTIVE_RUN_CONFLICT

/** Returns whether the same request may succeed later. */
export function isTransientTaskHelpError(error: unknown): boolean {
  const status = getTaskHelpApiErrorStatus(error)
  return status === null || status >= 500
}

/** Returns the ID of the active run that prevented a new one. */
export function getTaskHelpConflictRunId(error: unknown): string | null {
  if (!(error instanceof ApiError) || error.status !== TASK_HELP_ACTIVE_RUN_CONFLICT) return null
  const payload = objectOrEmpty(error.payload)
  return findFirstText(payload.runId, objectOrEmpty(payload.run).id, payload.id)
}
