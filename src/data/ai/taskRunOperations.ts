import {sendOnce, type UnansweredWrites} from '@/auth/api/sendOnce'
import {findTaskInTree, replaceTaskInTaskTree} from '../model/taskTree'
import {isNotFoundError} from '../flush/send'
import type {StoreCore} from '../store/core'
import type {Refresh, TaskRunOperations, UpsertOptions} from '../store/moduleInterfaces'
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

/** Returns whether the task already contains this run state. */
const isSameSummary = (
  displayed: TaskAgentRunSummary | null | undefined,
  next: TaskAgentRunSummary,
) =>
  Boolean(displayed) &&
  displayed!.id === next.id &&
  displayed!.status === next.status &&
  displayed!.sequence === next.sequence &&
  (displayed!.publicMessage ?? null) === next.publicMessage &&
  (displayed!.requiresInput ?? false) === next.requiresInput &&
  (displayed!.cancelRequested ?? false) === next.cancelRequested &&
  (displayed!.inputRequestId ?? null) === next.inputRequestId

/**
 * Adds the run's state to its task, whose row shows the agent's progress. A task with another active run is
 * returned unchanged.
 */
export function mergeAgentRunIntoTask(
  task: Task,
  run: TaskRun,
  {requireNewerSequence = false}: UpsertOptions = {},
): Task {
  const current = task.currentTaskRunId ?? null
  if (run.taskId !== task.id || (current && current !== run.id)) return task
  const displayed = task.agentRun
  if (displayed?.id === run.id) {
    if (run.sequence < displayed.sequence) return task
    if (requireNewerSequence && run.sequence === displayed.sequence) return task
  }
  const currentTaskRunId = isActiveTaskRun(run) ? run.id : null
  const agentRun = summaryOf(run)
  const noteId = run.noteId ?? run.resultEntityId
  const isUnchanged =
    currentTaskRunId === current &&
    task.agentRunId === run.id &&
    isSameSummary(displayed, agentRun) &&
    (!noteId || task.noteId === noteId)
  return isUnchanged
    ? task
    : {...task, currentTaskRunId, agentRunId: run.id, agentRun, ...(noteId && {noteId})}
}

/**
 * Returns whether the task already contains the run's final state. Not for cancelled runs: only the run
 * itself contains the reason, on which its display depends.
 */
function hasFinalState(task: Task | undefined, runId: string): boolean {
  const {agentRun, currentTaskRunId} = task ?? {}
  if (agentRun?.id !== runId || currentTaskRunId || !agentRun.status) return false
  return !isActiveTaskRun(agentRun) && agentRun.status.toUpperCase() !== 'CANCELLED'
}

export function createTaskRunOperations(
  core: StoreCore,
  {refreshTask}: Pick<Refresh, 'refreshTask'>,
): TaskRunOperations {
  const pending = new Map<string, Promise<TaskRun | null>>()
  /** IDs of finished runs whose task has already been refreshed. */
  const refreshedRunIds = new Set<string>()
  /** IDs of runs that tasks refer to but the service doesn't have. */
  const missingRunIds = new Set<string>()
  const cached = (runId: string): TaskRun | undefined => core.get().taskRunsById[runId]
  const unansweredWrites: UnansweredWrites = new Map()

  const runs: TaskRunOperations = {
    upsertTaskRun(run, options = {}) {
      if (!run) return
      const isKnown = hasFinalState(findTaskInTree(core.get().tasks, run.taskId), run.id)
      core.update(({taskRunsById, tasks}) => {
        const currentRun = taskRunsById[run.id]
        const merged = mergeTaskRunBySequence(currentRun, run, {...options, now: core.now()})
        const task = findTaskInTree(tasks, run.taskId)
        const changed = task && mergeAgentRunIntoTask(task, run, options)
        return {
          ...(merged !== currentRun && {taskRunsById: {...taskRunsById, [run.id]: merged}}),
          ...(changed !== task && {tasks: replaceTaskInTaskTree(tasks, run.taskId, changed!)}),
        }
      })
      if (!run.taskId || isKnown || isActiveTaskRun(run) || refreshedRunIds.has(run.id)) return
      refreshedRunIds.add(run.id)
      // The agent may have changed other fields of the task.
      refreshTask(run.taskId).catch(() => {})
    },

    hydrateTaskRun(givenId, taskId) {
      const runId = givenId.trim()
      if (!runId) return Promise.resolve(null)
      const pendingRequest = pending.get(runId)
      if (pendingRequest) return pendingRequest
      const read = async () => {
        // A notification can open a run before the cache has been loaded.
        await core.until(core.isReady)
        const isCurrent = core.createFreshnessCheck()
        const run = await getTaskRun(core.request, runId, taskId ?? cached(runId)?.taskId)
        if (!run) core.deps.capture('task run detail unreadable', {run_id: runId})
        if (isCurrent()) runs.upsertTaskRun(run)
        return run
      }
      const request = read().finally(() => {
        if (pending.get(runId) === request) pending.delete(runId)
      })
      pending.set(runId, request)
      return request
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
      const cachedRun = cached(runId)
      const send = sendOnce(core.request, {
        unansweredWrites,
        async findResult(read) {
          const run = await getTaskRun(read, runId, cachedRun?.taskId)
          if (!run) throw new TypeError('The reply holds no run')
          // Cancelling a run also closes its question.
          const isAnswered =
            run.status !== 'CANCELLED' && run.inputRequestId !== input.inputRequestId
          return isAnswered && run
        },
      })
      const reply = await postTaskRunInput(send, runId, input, cachedRun)
      const acknowledge = (run: TaskRun) =>
        acknowledgeTaskRunInput(run, input.inputRequestId, core.now())
      if (!cachedRun) {
        runs.upsertTaskRun(reply)
        return reply
      }
      if (!reply) {
        const acknowledged = acknowledge(cachedRun)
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
        // A new question is stored. If it is still the answered one, the service just hasn't updated the run
        // yet.
        const isAnsweredQuestion =
          (reply.inputRequest?.id ?? reply.inputRequestId) === input.inputRequestId
        runs.upsertTaskRun(isAnsweredQuestion ? acknowledge(cachedRun) : reply)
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
        if (!runId || taskRunsById[runId] || pending.has(runId) || missingRunIds.has(runId))
          continue
        // A finished run is only fetched when it is opened.
        if (hasFinalState(task, runId)) continue
        runs.hydrateTaskRun(runId, task.id).catch((error: unknown) => {
          if (isNotFoundError(error)) missingRunIds.add(runId)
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
    missingRunIds.clear()
    unansweredWrites.clear()
  })
  return runs
}
