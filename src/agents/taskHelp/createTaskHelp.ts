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
import {createTaskHelpRunStore, type HelpedTask, proposalsOf} from './taskHelpRunStore'
import {normalizeTaskHelpResponse} from './run'
import type {TaskHelpRunIndex} from './runIndex'
import {toggleTaskHelpSubtaskSelection} from './selection'
import {createTaskHelpStarter} from './taskHelpStarter'
import {createTimeout, type TaskHelpDependencies} from './dependencies'

/**
 * The help with one task after another, as one sheet shows it. The service does the work; this follows its
 * run, answers it and turns its proposals into subtasks. What comes back late changes only what it is
 * about.
 */
export function createTaskHelp(
  getTools: () => TaskHelpDependencies,
  {clock, index}: {clock: Clock; index: TaskHelpRunIndex},
) {
  const withTimeout = createTimeout(clock)
  const followed = createTaskHelpRunStore(getTools, index)
  const {startOrResume, giveUp} = createTaskHelpStarter(getTools, {followed, index, withTimeout})
  const {get, show, showRun, refetchRun} = followed

  async function submitAnswer(payload: TaskRunInputPayload): Promise<AnswerOutcome> {
    const {followedRunId, isSending} = get()
    if (followedRunId === null || isSending) return 'refused'
    const isSameRun = followed.createFreshnessCheck()
    const isCurrent = () => isSameRun() && get().run.inputRequest?.id === payload.inputRequestId
    show({isSending: true, inputError: null})
    try {
      const request = submitTaskHelpInput(getTools().apiFetch, followedRunId, payload)
      const reply = await withTimeout(request)
      if (!isCurrent()) return 'taken'
      const {run} = get()
      if (run.status === 'WAITING_FOR_INPUT') showRun({...run, status: 'RESOLVING_INPUT'})
      followed.applyCommandResult(reply)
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
      // Only the reply got lost, and the run has moved on.
      return isTransient && isSameRun() && !isCurrent() ? 'taken' : 'refused'
    } finally {
      if (isSameRun()) show({isSending: false})
    }
  }

  async function cancelRun() {
    const {followedRunId, isCancelling} = get()
    if (followedRunId === null || isCancelling) return
    const isCurrent = followed.createFreshnessCheck()
    show({isCancelling: true, cancelError: null})
    try {
      const reply = await withTimeout(cancelTaskHelpRun(getTools().apiFetch, followedRunId))
      if (!isCurrent()) return
      followed.applyCommandResult(reply)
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
    const task = followed.task()
    const {run, selection, isCreating} = get()
    const chosen = proposalsOf(run).filter(({id}) => selection.includes(id))
    if (!task || chosen.length === 0 || isCreating) return
    const isCurrent = followed.createFreshnessCheck()
    const {createSubtask} = getTools()
    show({isCreating: true, createError: null})
    showRun({...run, status: 'CREATING_SUBTASKS'})
    try {
      await Promise.all(
        chosen.map(({title, description}) => createSubtask(task.id, {title, description})),
      )
      void index.forgetTaskHelpRunId(task.id)
      if (!isCurrent()) return
      const createdSubtaskCount = chosen.length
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
    subscribe: followed.subscribe,
    /** The sheet opens, or turns to another task or run. */
    open: (task: HelpedTask, resumeRunId?: string | null) => {
      followed.setTask(task)
      return startOrResume(resumeRunId)
    },
    /** The sheet closes. What it did goes on, without holding up the next time. */
    hide: () => {
      giveUp()
      show({isSending: false, isCreating: false})
    },
    retry: () => startOrResume(),
    refetchRun,
    /** Takes over what the socket tells. An event that names nothing says nothing about this run. */
    receive: (payload: unknown) => {
      const run = normalizeTaskHelpResponse(payload)
      if (run.id !== null || run.taskId !== null || run.revision !== null) followed.adoptRun(run)
    },
    toggleSubtask: (id: string) => {
      const {isCreating, selection, run} = get()
      if (isCreating) return
      const next = toggleTaskHelpSubtaskSelection(selection, id, proposalsOf(run))
      show({createError: null, selection: next})
    },
    /** The user goes on with the answer. */
    clearInputError: () => show({inputError: null}),
    submitAnswer,
    cancelRun,
    createSelected,
  }
}
