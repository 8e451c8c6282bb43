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
  /** The run that this is about, once there is one. */
  followedRunId: string | null
  /** Proposed subtasks that are to be created. */
  selection: readonly string[]
  isSending: boolean
  isCreating: boolean
  isCancelling: boolean
  inputError: string | null
  createError: string | null
  cancelError: string | null
  createdCount: number
}

const nothingYet = (): TaskHelpView => ({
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

export const proposalsOf = (run: TaskHelpRun): readonly ProposedSubtask[] =>
  run.result?.proposedSubtasks ?? []

/** The one run that the sheet is about, in its newest state, however the states come in. */
export function createTaskHelpRunStore(
  getTools: () => TaskHelpDependencies,
  index: TaskHelpRunIndex,
) {
  const view = createStore(nothingYet())
  let task: HelpedTask | null = null
  /** Of the newest state that was taken over. */
  let lastRevision: number | null = null
  let lastProposals = ''

  function showRun(run: TaskHelpRun) {
    const asksAnew = run.inputRequest?.id !== view.get().run.inputRequest?.id
    view.change({run, ...(asksAnew && {inputError: null})})
  }

  function reset() {
    lastRevision = null
    lastProposals = ''
    view.set(nothingYet())
  }

  function follow(followedRunId: string | null) {
    lastRevision = null
    view.change({followedRunId})
  }

  /**
   * The defaults hold for each new set of proposals; after that the user decides. A finished plan can be
   * opened again: what was made of it isn't to be made twice.
   */
  function selectDefaults(run: TaskHelpRun) {
    const proposals = proposalsOf(run)
    const key = `${run.id ?? ''}:${proposals.map(({id}) => id).join('|')}`
    if (proposals.length === 0 || key === lastProposals) return
    lastProposals = key
    const made = new Set(task?.subtasks?.map(({title}) => title))
    const wanted = proposals.filter(
      ({selectedByDefault, title}) => selectedByDefault && !made.has(title),
    )
    const ids = wanted.map(({id}) => id)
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
    selectDefaults(run)
    if (['COMPLETED', 'FAILED', 'CANCELLED'].includes(run.status)) {
      void index.forgetTaskHelpRunId(task.id)
    }
  }

  async function refetchRun() {
    const {followedRunId} = view.get()
    if (followedRunId === null) return
    const isCurrent = createFreshnessCheck()
    try {
      adoptRun(await fetchTaskHelpRun(getTools().apiFetch, followedRunId))
    } catch (error) {
      // The run has gone with its task. What else fails now is read with the next poll.
      if (isNotFoundError(error) && isCurrent())
        showFailure(getUserFacingMessage(error, miscCopy.helpTask.prepareFailed))
    }
  }

  const showFailure = (errorMessage: string) =>
    showRun(normalizeTaskHelpResponse({status: 'FAILED', errorMessage}))

  /** Tells later whether this is still about the same help. */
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
    /** Nothing of another task's help may be seen or pressed under this one's title. */
    setTask(next: HelpedTask) {
      if (next.id !== task?.id) reset()
      task = next
    },
    createFreshnessCheck,
    /** Lays the reply to a command over the run, whose next state may take a moment. */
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
