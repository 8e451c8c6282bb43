import {getUserFacingMessage} from '@/auth/api/errors'
import {miscCopy} from '@/i18n/miscCopy'
import {
  fetchTaskHelpRun,
  getTaskHelpConflictRunId,
  isTaskHelpRevisionConflict,
  isTransientTaskHelpError,
  startTaskHelpRun,
} from './api'
import type {TaskHelpRunStore} from './taskHelpRunStore'
import {isTaskHelpRunActive} from './taskHelpStatus'
import type {TaskHelpRunIndex} from './runIndex'
import type {TaskHelpDependencies, WithTimeout} from './dependencies'

interface StartParts {
  followed: TaskHelpRunStore
  index: TaskHelpRunIndex
  withTimeout: WithTimeout
}

/** Goes on with the help that a task has, or has the service begin. Each start makes those before it give up. */
export function createTaskHelpStarter(
  getTools: () => TaskHelpDependencies,
  {followed, index, withTimeout}: StartParts,
) {
  let attempts = 0

  async function startOrResume(givenRunId?: string | null) {
    const task = followed.task()
    if (!task) return
    attempts += 1
    const attempt = attempts
    const isCurrent = () => attempt === attempts
    const {apiFetch, requestConsent, loadSettings, sendTaskFirst} = getTools()
    const {prepareFailed, consentRequired, temporaryStartError} = miscCopy.helpTask

    /** False when that run is no longer of use. */
    async function resume(runId: string, isWanted: boolean) {
      followed.follow(runId)
      const run = await withTimeout(fetchTaskHelpRun(apiFetch, runId)).catch(() => null)
      if (!isCurrent()) return true
      const isOwn = run !== null && (run.taskId === null || run.taskId === task!.id)
      if (isOwn && (isWanted || isTaskHelpRunActive(run.status) || run.status === 'READY')) {
        followed.adoptRun(run)
        return true
      }
      followed.follow(null)
      void index.forgetTaskHelpRunId(task!.id)
      return false
    }

    async function begin() {
      const {locale, timezone} = await loadSettings()
      if (!isCurrent()) return
      const start = async () => {
        await sendTaskFirst(task!.id)
        return startTaskHelpRun(apiFetch, task!.id, {locale, timezone})
      }
      const run = await withTimeout(start())
      if (isCurrent()) followed.adoptRun(run)
    }

    /** Shows the run that stood in the way of a new one; false when it can't be found. */
    async function showConflicting(error: unknown) {
      const runId =
        getTaskHelpConflictRunId(error) ||
        task!.helpRun?.id.trim() ||
        (await index.readTaskHelpRunId(task!.id))
      if (!isCurrent()) return true
      if (!runId) return false
      followed.follow(runId)
      const run = await fetchTaskHelpRun(apiFetch, runId).catch(() => null)
      if (!isCurrent()) return true
      if (run) followed.adoptRun(run)
      else followed.follow(null)
      return run !== null
    }

    followed.show({inputError: null, createError: null, cancelError: null})
    const isAllowed = await requestConsent()
    if (!isCurrent()) return
    if (!isAllowed) return followed.showFailure(consentRequired)
    followed.reset()

    const wantedId = givenRunId?.trim()
    const runId = wantedId || (task.helpRun?.id.trim() ?? (await index.readTaskHelpRunId(task.id)))
    if (!isCurrent()) return
    if (runId && (await resume(runId, Boolean(wantedId)))) return
    if (wantedId) return followed.showFailure(prepareFailed)
    try {
      await begin()
    } catch (error) {
      if (!isCurrent()) return
      if (isTaskHelpRevisionConflict(error) && (await showConflicting(error))) return
      if (!isCurrent()) return
      const isTransient = isTransientTaskHelpError(error)
      followed.showFailure(
        isTransient ? temporaryStartError : getUserFacingMessage(error, prepareFailed),
      )
    }
  }

  return {startOrResume, giveUp: () => void (attempts += 1)}
}
