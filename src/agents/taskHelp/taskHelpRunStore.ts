import {getUserFacingMessage} from '@/auth/api/errors'
import {isNotFoundError} from '@/data/flush/send'
import type {Task} from '@/data/types'
import {miscCopy} from '@/i18n/miscCopy'
import {createStore} from '@/platform/createStore'
import {fetchTaskHelpRun} from './api'
import {
  normalizeTaskHelpResponse,
  type ProposedSubtask,
  type TaskHelpCommandResult,
  type TaskHelpRun,
} from './run'
import type {TaskHelpRunIndex} from './runIndex'
import {pruneTaskHelpSubtaskSelection} from './selection'
import type {TaskHelpDependencies} from './dependencies'

export type HelpedTask = Pick<Task, 'id' | 'helpRun' | 'subtasks'>

interface TaskHelpView {
  run: TaskHelpRun
  /** ID of the run that the sheet shows; null until there is one. */
  followedRunId: string | null
  /** IDs of the proposed subtasks that are selected for creation. */
  selection: readonly string[]
  isSending: boolean
  isCreating: boolean
  isCancelling: boolean
  inputError: string | null
  createError: string | null
  cancelError: string | null
  createdCount: number
}

const createInitialView = (): TaskHelpView => ({
  run: normalizeTaskHelpResponse({status: 'UNDERSTANDING'}),
  followedRunId: null,
  selection: [],
  isSending: false,
  isCreating: false,
  isCancelling: false,
  inputError: null,
  createError: null,
  cancelError: null,
  createdCount: 0,
})

export const getProposedSubtasks = (run: TaskHelpRun): readonly ProposedSubtask[] =>
  run.result?.proposedSubtasks ?? []

/**
 * Holds the run that the sheet shows. Ignores updates that are outdated or belong to another run.
 */
export function createTaskHelpRunStore(
  getDependencies: () => TaskHelpDependencies,
  index: TaskHelpRunIndex,
) {
  const view = createStore(createInitialView())
  let task: HelpedTask | null = null
  /** Revision of the last update that was applied. */
  let lastRevision: number | null = null
  let lastProposals = ''

  function showRun(run: TaskHelpRun) {
    const hasNewRequest = run.inputRequest?.id !== view.get().run.inputRequest?.id
    view.change({run, ...(hasNewRequest && {inputError: null})})
  }

  function reset() {
    lastRevision = null
    lastProposals = ''
    view.set(createInitialView())
  }

  function follow(followedRunId: string | null) {
    lastRevision = null
    view.change({followedRunId})
  }

  const isExisting = ({title}: ProposedSubtask) =>
    task?.subtasks?.some(subtask => subtask.title === title) ?? false

  /**
   * Returns the proposals, without their dependencies on subtasks that already exist: selecting
   * those as well would create them again.
   */
  function getSelectableSubtasks(): ProposedSubtask[] {
    const proposals = getProposedSubtasks(view.get().run)
    const existingIds = proposals.filter(isExisting).map(({id}) => id)
    return proposals.map(proposal => ({
      ...proposal,
      dependsOn: proposal.dependsOn.filter(id => !existingIds.includes(id)),
    }))
  }

  /**
   * Selects the default subtasks once for each new set of proposals; after that, the user decides.
   * A finished plan can be opened again, so subtasks that already exist are left out.
   */
  function selectDefaults() {
    const proposals = getSelectableSubtasks()
    const key = `${view.get().run.id ?? ''}:${proposals.map(({id}) => id).join('|')}`
    if (proposals.length === 0 || key === lastProposals) return
    lastProposals = key
    const defaults = proposals.filter(
      proposal => proposal.selectedByDefault && !isExisting(proposal),
    )
    const ids = defaults.map(({id}) => id)
    view.change({selection: pruneTaskHelpSubtaskSelection(ids, proposals)})
  }

  function adoptRun(run: TaskHelpRun) {
    if (!task || (run.taskId !== null && run.taskId !== task.id)) return
    const {followedRunId} = view.get()
    if (run.id !== null && followedRunId === null) {
      follow(run.id)
      void index.rememberTaskHelpRunId(task.id, run.id)
    } else if (run.id !== null && run.id !== followedRunId) return
    if (run.revision !== null) {
      if (lastRevision !== null && run.revision <= lastRevision) return
      lastRevision = run.revision
    }
    showRun(run)
    if (run.createdSubtaskCount !== null) view.change({createdCount: run.createdSubtaskCount})
    selectDefaults()
    if (['COMPLETED', 'FAILED', 'CANCELLED'].includes(run.status)) {
      void index.forgetTaskHelpRunId(task.id)
    }
  }

  async function refetchRun() {
    const {followedRunId} = view.get()
    if (followedRunId === null) return
    const isCurrent = createFreshnessCheck()
    try {
      adoptRun(await fetchTaskHelpRun(getDependencies().apiFetch, followedRunId))
    } catch (error) {
      // A 404 means that the run was deleted with its task. After other errors, the next poll tries
      // again.
      if (isNotFoundError(error) && isCurrent())
        showFailure(getUserFacingMessage(error, miscCopy.helpTask.prepareFailed))
    }
  }

  const showFailure = (errorMessage: string) =>
    showRun(normalizeTaskHelpResponse({status: 'FAILED', errorMessage}))

  /** Returns a function that checks whether the sheet still shows the same task and run. */
  function createFreshnessCheck() {
    const taskId = task?.id
    const {followedRunId} = view.get()
    return () => task?.id === taskId && view.get().followedRunId === followedRunId
  }

  return {
    get: view.get,
    subscribe: view.subscribe,
    show: view.change,
    showRun,
    showFailure,
    reset,
    follow,
    adoptRun,
    task: () => task,
    getSelectableSubtasks,
    /** Resets the state when the task changes, so that another task's run is never shown. */
    setTask(next: HelpedTask) {
      if (next.id !== task?.id) reset()
      task = next
    },
    createFreshnessCheck,
    /**
     * Applies the status from a command's reply at once, because the run's next update can take a
     * moment.
     */
    applyCommandResult({runStatus, revision}: TaskHelpCommandResult) {
      const {run} = view.get()
      if (runStatus === null || revision === null) return
      if (run.revision === null || run.revision <= revision) {
        showRun({...run, status: runStatus, revision})
      }
    },
    refetchRun,
  }
}

export type TaskHelpRunStore = ReturnType<typeof createTaskHelpRunStore>
