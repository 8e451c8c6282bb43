import {getUserFacingMessage} from '@/auth/api/errors'
import type {TaskRunInputPayload} from '@/data/model/aiTypes'
import {miscCopy} from '@/i18n/miscCopy'
import type {Clock} from '@/platform/types'
import type {AnswerOutcome} from '../answers/hitlAnswers'
import {
  cancelTaskHelpRun,
  isTaskHelpRevisionConflict,
  isTransientTaskHelpError,
  submitTaskHelpInput,
} from './api'
import {createTaskHelpRunStore, type HelpedTask, getProposedSubtasks} from './taskHelpRunStore'
import {normalizeTaskHelpResponse} from './run'
import type {TaskHelpRunIndex} from './runIndex'
import {toggleTaskHelpSubtaskSelection} from './selection'
import {createTaskHelpStarter} from './taskHelpStarter'
import {createWithTimeout, type TaskHelpDependencies} from './dependencies'

/**
 * State and actions of the task-help sheet. The service does the work; this module follows its run,
 * sends answers and creates the proposed subtasks. A late reply only changes the run that it
 * belongs to.
 */
export function createTaskHelp(
  getDependencies: () => TaskHelpDependencies,
  {clock, index}: {clock: Clock; index: TaskHelpRunIndex},
) {
  const withTimeout = createWithTimeout(clock)
  const runStore = createTaskHelpRunStore(getDependencies, index)
  const {startOrResume, giveUp} = createTaskHelpStarter(getDependencies, {
    runStore,
    index,
    withTimeout,
  })
  const {get, show, showRun, refetchRun} = runStore

  async function submitAnswer(payload: TaskRunInputPayload): Promise<AnswerOutcome> {
    const {followedRunId, isSending} = get()
    if (followedRunId === null || isSending) return 'refused'
    const isSameRun = runStore.createFreshnessCheck()
    const isCurrent = () => isSameRun() && get().run.inputRequest?.id === payload.inputRequestId
    show({isSending: true, inputError: null})
    try {
      const request = submitTaskHelpInput(getDependencies().apiFetch, followedRunId, payload)
      const reply = await withTimeout(request)
      if (!isCurrent()) return 'taken'
      const {run} = get()
      if (run.status === 'WAITING_FOR_INPUT') showRun({...run, status: 'RESOLVING_INPUT'})
      runStore.applyCommandResult(reply)
      await refetchRun()
      return 'taken'
    } catch (error) {
      const isStale = isTaskHelpRevisionConflict(error)
      const isTransient = isTransientTaskHelpError(error)
      if (isCurrent()) {
        const {temporaryError, staleAnswer, prepareFailed} = miscCopy.helpTask
        if (isStale) show({inputError: staleAnswer})
        else if (isTransient) show({inputError: temporaryError})
        else show({inputError: getUserFacingMessage(error, prepareFailed)})
        if (isStale || isTransient) await refetchRun()
      }
      if (isStale) return 'outdated'
      // The run has continued, so the answer has arrived and only the reply was lost.
      return isTransient && isSameRun() && !isCurrent() ? 'taken' : 'refused'
    } finally {
      if (isSameRun()) show({isSending: false})
    }
  }

  async function cancelRun() {
    const {followedRunId, isCancelling} = get()
    if (followedRunId === null || isCancelling) return
    const isCurrent = runStore.createFreshnessCheck()
    show({isCancelling: true, cancelError: null})
    try {
      const reply = await withTimeout(cancelTaskHelpRun(getDependencies().apiFetch, followedRunId))
      if (!isCurrent()) return
      runStore.applyCommandResult(reply)
      await refetchRun()
    } catch (error) {
      if (!isCurrent()) return
      if (isTaskHelpRevisionConflict(error)) await refetchRun()
      else show({cancelError: getUserFacingMessage(error, miscCopy.helpTask.cancelFailed)})
    } finally {
      if (isCurrent()) show({isCancelling: false})
    }
  }

  async function createSelected() {
    const task = runStore.task()
    const {run, selection, isCreating} = get()
    const selectedSubtasks = getProposedSubtasks(run).filter(({id}) => selection.includes(id))
    if (!task || selectedSubtasks.length === 0 || isCreating) return
    const isCurrent = runStore.createFreshnessCheck()
    const {createSubtask} = getDependencies()
    show({isCreating: true, createError: null})
    showRun({...run, status: 'CREATING_SUBTASKS'})
    try {
      await Promise.all(
        selectedSubtasks.map(({title, description}) =>
          createSubtask(task.id, {title, description}),
        ),
      )
      void index.forgetTaskHelpRunId(task.id)
      if (!isCurrent()) return
      const createdSubtaskCount = selectedSubtasks.length
      show({createdCount: createdSubtaskCount})
      showRun({...get().run, status: 'COMPLETED', createdSubtaskCount})
    } catch (error) {
      if (!isCurrent()) return
      show({createError: getUserFacingMessage(error, miscCopy.helpTask.createTasksFailed)})
      const shown = get().run
      if (shown.status === 'CREATING_SUBTASKS') showRun({...shown, status: run.status})
    } finally {
      if (isCurrent()) show({isCreating: false})
    }
  }

  return {
    get,
    subscribe: runStore.subscribe,
    /** Called when the sheet opens or shows another task or run. */
    open: (task: HelpedTask, resumeRunId?: string | null) => {
      runStore.setTask(task)
      return startOrResume(resumeRunId)
    },
    /**
     * Called when the sheet closes. Requests in flight continue, but don't block the sheet when it
     * opens again.
     */
    hide: () => {
      giveUp()
      show({isSending: false, isCreating: false})
    },
    retry: () => startOrResume(),
    refetchRun,
    /** Applies a socket event. Ignores events with neither a run ID, a task ID nor a revision. */
    receive: (payload: unknown) => {
      const run = normalizeTaskHelpResponse(payload)
      if (run.id !== null || run.taskId !== null || run.revision !== null) runStore.adoptRun(run)
    },
    toggleSubtask: (id: string) => {
      const {isCreating, selection} = get()
      if (isCreating) return
      const next = toggleTaskHelpSubtaskSelection(selection, id, runStore.getSelectableSubtasks())
      show({createError: null, selection: next})
    },
    /** Called when the user edits the answer. */
    clearInputError: () => show({inputError: null}),
    submitAnswer,
    cancelRun,
    createSelected,
  }
}
