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

interface StarterOptions {
  runStore: TaskHelpRunStore
  index: TaskHelpRunIndex
  withTimeout: WithTimeout
}

/** Resumes the run that a task has, or starts a new one. Each attempt makes earlier ones stop. */
export function createTaskHelpStarter(
  getDependencies: () => TaskHelpDependencies,
  {runStore, index, withTimeout}: StarterOptions,
) {
  let attempts = 0

  async function startOrResume(givenRunId?: string | null) {
    const task = runStore.task()
    if (!task) return
    attempts += 1
    const attempt = attempts
    const isCurrent = () => attempt === attempts
    const {apiFetch, requestConsent, loadSettings, ensureTaskSynced} = getDependencies()
    const {prepareFailed, consentRequired, temporaryStartError} = miscCopy.helpTask

    /** Returns false if that run can't be resumed. */
    async function resume(runId: string, isRequested: boolean) {
      runStore.follow(runId)
      const run = await withTimeout(fetchTaskHelpRun(apiFetch, runId)).catch(() => null)
      if (!isCurrent()) return true
      const isRunOfTask = run !== null && (run.taskId === null || run.taskId === task!.id)
      if (
        isRunOfTask &&
        (isRequested || isTaskHelpRunActive(run.status) || run.status === 'READY')
      ) {
        runStore.adoptRun(run)
        return true
      }
      runStore.follow(null)
      void index.forgetTaskHelpRunId(task!.id)
      return false
    }

    async function begin() {
      const {locale, timezone} = await loadSettings()
      if (!isCurrent()) return
      const start = async () => {
        await ensureTaskSynced(task!.id)
        return startTaskHelpRun(apiFetch, task!.id, {locale, timezone})
      }
      const run = await withTimeout(start())
      if (isCurrent()) runStore.adoptRun(run)
    }

    /** Shows the active run that prevented a new one. Returns false if it can't be found. */
    async function showConflicting(error: unknown) {
      const runId =
        getTaskHelpConflictRunId(error) ||
        task!.helpRun?.id.trim() ||
        (await index.readTaskHelpRunId(task!.id))
      if (!isCurrent()) return true
      if (!runId) return false
      runStore.follow(runId)
      const run = await fetchTaskHelpRun(apiFetch, runId).catch(() => null)
      if (!isCurrent()) return true
      if (run) runStore.adoptRun(run)
      else runStore.follow(null)
      return run !== null
    }

    runStore.show({inputError: null, createError: null, cancelError: null})
    const isAllowed = await requestConsent()
    if (!isCurrent()) return
    if (!isAllowed) return runStore.showFailure(consentRequired)
    runStore.reset()

    const requestedId = givenRunId?.trim()
    const runId =
      requestedId || (task.helpRun?.id.trim() ?? (await index.readTaskHelpRunId(task.id)))
    if (!isCurrent()) return
    if (runId && (await resume(runId, Boolean(requestedId)))) return
    if (requestedId) return runStore.showFailure(prepareFailed)
    try {
      await begin()
    } catch (error) {
      if (!isCurrent()) return
      if (isTaskHelpRevisionConflict(error) && (await showConflicting(error))) return
      if (!isCurrent()) return
      const isTransient = isTransientTaskHelpError(error)
      runStore.showFailure(
        isTransient ? temporaryStartError : getUserFacingMessage(error, prepareFailed),
      )
    }
  }

  return {startOrResume, giveUp: () => void (attempts += 1)}
}
