import {sendOnce, type UnansweredKeys} from '@/auth/api/sendOnce'
import {findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {isNotFoundError} from '../flush/send'
import type {StoreCore} from '../store/core'
import type {Refresh, TaskRunOperations, UpsertOptions} from '../store/moduleInterfaces'
import {deferUntilReady} from '../store/deferUntilReady'
import type {Task, TaskAgentRunSummary} from '../types'
import {
  acknowledgeTaskRunInput,
  getTaskRun,
  isActiveTaskRun,
  mergeTaskRunBySequence,
  postTaskRunCancel,
  postTaskRunInput,
} from './taskRunsApi'
import type {TaskRun} from '../model/aiTypes'

const summaryOf = (run: TaskRun): TaskAgentRunSummary => ({
  id: run.id,
  status: run.status.toUpperCase(),
  sequence: run.sequence,
  publicMessage: run.publicMessage ?? null,
  requiresInput: run.requiresInput ?? false,
  cancelRequested: run.cancelRequested === true,
  inputRequestId: run.inputRequest?.id ?? null,
})

/** Whether the task shows this state already, in whatever form the service put it there. */
const showsSummary = (shown: TaskAgentRunSummary | null | undefined, next: TaskAgentRunSummary) =>
  Boolean(shown) &&
  shown!.id === next.id &&
  shown!.status === next.status &&
  shown!.sequence === next.sequence &&
  (shown!.publicMessage ?? null) === next.publicMessage &&
  (shown!.requiresInput ?? false) === next.requiresInput &&
  (shown!.cancelRequested ?? false) === next.cancelRequested &&
  (shown!.inputRequestId ?? null) === next.inputRequestId

/**
 * The task with the run's state on it, so that its row can show the agent's progress. A task that
 * another run works on keeps that one.
 */
export function mergeAgentRunIntoTask(
  task: Task,
  run: TaskRun,
  {requireNewerSequence = false}: UpsertOptions = {},
): Task {
  const current = task.currentTaskRunId ?? null
  if (run.taskId !== task.id || (current && current !== run.id)) return task
  const shown = task.agentRun
  if (shown?.id === run.id) {
    if (run.sequence < shown.sequence) return task
    if (requireNewerSequence && run.sequence === shown.sequence) return task
  }
  const currentTaskRunId = isActiveTaskRun(run) ? run.id : null
  const agentRun = summaryOf(run)
  const noteId = run.noteId ?? run.resultEntityId
  const isShown =
    currentTaskRunId === current &&
    task.agentRunId === run.id &&
    showsSummary(shown, agentRun) &&
    (!noteId || task.noteId === noteId)
  return isShown
    ? task
    : {...task, currentTaskRunId, agentRunId: run.id, agentRun, ...(noteId && {noteId})}
}

/**
 * Whether the task tells that the run is over, and how. Why one was called off, which decides whether it is
 * shown, only the run itself tells.
 */
function hasEnded(task: Task | undefined, runId: string): boolean {
  const {agentRun, currentTaskRunId} = task ?? {}
  if (agentRun?.id !== runId || currentTaskRunId || !agentRun.status) return false
  return !isActiveTaskRun(agentRun) && agentRun.status.toUpperCase() !== 'CANCELLED'
}

export function createTaskRunOperations(
  core: StoreCore,
  {refreshTask}: Pick<Refresh, 'refreshTask'>,
): TaskRunOperations {
  const pending = new Map<string, Promise<TaskRun | null>>()
  /** Ended runs whose task has been read again, once for each. */
  const finished = new Set<string>()
  /** Runs that the service doesn't know, although tasks name them. */
  const missing = new Set<string>()
  /** A run that a notification names is asked for before the device's copy has been read. */
  const storeReady = deferUntilReady(core, () => Promise.resolve())
  const cached = (runId: string): TaskRun | undefined => core.get().taskRunsById[runId]
  const unansweredKeys: UnansweredKeys = new Map()

  const runs: TaskRunOperations = {
    upsertTaskRun(run, options = {}) {
      if (!run) return
      const isKnown = hasEnded(findTaskInTree(core.get().tasks, run.taskId), run.id)
      core.update(({taskRunsById, tasks}) => {
        const held = taskRunsById[run.id]
        const merged = mergeTaskRunBySequence(held, run, {...options, now: core.now()})
        const task = findTaskInTree(tasks, run.taskId)
        const changed = task && mergeAgentRunIntoTask(task, run, options)
        return {
          ...(merged !== held && {taskRunsById: {...taskRunsById, [run.id]: merged}}),
          ...(changed !== task && {tasks: replaceTaskInTaskTree(tasks, run.taskId, changed!)}),
        }
      })
      if (!run.taskId || isKnown || isActiveTaskRun(run) || finished.has(run.id)) return
      finished.add(run.id)
      // The agent may have changed more of the task than the run tells.
      refreshTask(run.taskId).catch(() => {})
    },

    hydrateTaskRun(givenId, taskId) {
      const runId = givenId.trim()
      if (!runId) return Promise.resolve(null)
      const reading = pending.get(runId)
      if (reading) return reading
      const read = async () => {
        await storeReady()
        const isCurrent = core.createFreshnessCheck()
        const run = await getTaskRun(core.request, runId, taskId ?? cached(runId)?.taskId)
        if (!run) core.deps.capture('task run detail unreadable', {run_id: runId})
        if (isCurrent()) runs.upsertTaskRun(run)
        return run
      }
      const own = read().finally(() => {
        if (pending.get(runId) === own) pending.delete(runId)
      })
      pending.set(runId, own)
      return own
    },

    async refreshActiveTaskRuns() {
      const taskIds = new Map<string, string | undefined>()
      for (const task of core.get().tasks) {
        if (task.currentTaskRunId) taskIds.set(task.currentTaskRunId, task.id)
      }
      for (const run of Object.values(core.get().taskRunsById)) {
        if (isActiveTaskRun(run)) taskIds.set(run.id, run.taskId || taskIds.get(run.id))
      }
      await Promise.allSettled(
        [...taskIds].map(([runId, taskId]) => runs.hydrateTaskRun(runId, taskId)),
      )
    },

    async submitTaskRunInput(runId, input) {
      core.requireAuthenticated()
      await core.requireAiConsent()
      const known = cached(runId)
      const send = sendOnce(core.request, {
        unansweredKeys,
        async findResult(read) {
          const run = await getTaskRun(read, runId, known?.taskId)
          if (!run) throw new TypeError('The reply holds no run')
          return run.inputRequestId !== input.inputRequestId && run
        },
      })
      const reply = await postTaskRunInput(send, runId, input, known)
      const acknowledge = (run: TaskRun) =>
        acknowledgeTaskRunInput(run, input.inputRequestId, core.now())
      if (!known) {
        runs.upsertTaskRun(reply)
        return reply
      }
      if (!reply) {
        const acknowledged = acknowledge(known)
        runs.upsertTaskRun(acknowledged)
        return acknowledged
      }
      if (!['NEEDS_INPUT', 'NEEDS_REVIEW'].includes(reply.status.toUpperCase())) {
        runs.upsertTaskRun({
          ...reply,
          acknowledgedInputRequestId: input.inputRequestId,
          inputAcknowledgedAt: core.now(),
        })
      } else {
        // A new question is shown; the answered one has only not been taken off yet.
        const asksAgain = (reply.inputRequest?.id ?? reply.inputRequestId) === input.inputRequestId
        runs.upsertTaskRun(asksAgain ? acknowledge(known) : reply)
      }
      return reply
    },

    async cancelTaskRun(runId) {
      core.requireAuthenticated()
      const run = await postTaskRunCancel(core.request, runId, cached(runId))
      runs.upsertTaskRun(run)
      return run
    },
  }

  core.watch(
    () => [core.session().isAuthenticated, core.get().tasks],
    () => {
      if (!core.session().isAuthenticated) return
      const {tasks, taskRunsById} = core.get()
      for (const task of tasks) {
        const runId = task.currentTaskRunId || task.agentRunId || task.agentRun?.id
        if (!runId || taskRunsById[runId] || pending.has(runId) || missing.has(runId)) continue
        // Who looks at it reads it then.
        if (hasEnded(task, runId)) continue
        runs.hydrateTaskRun(runId, task.id).catch((error: unknown) => {
          if (isNotFoundError(error)) missing.add(runId)
        })
      }
    },
  )
  core.watch(
    () => [core.session().isAuthenticated],
    () => {
      if (!core.session().isAuthenticated) return undefined
      return core.deps.appState.subscribe(state => {
        if (state === 'active') void runs.refreshActiveTaskRuns()
      })
    },
  )
  core.onReset(() => {
    pending.clear()
    missing.clear()
    unansweredKeys.clear()
  })
  return runs
}
