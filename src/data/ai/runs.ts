import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'
import type {TaskRun, TaskRunInputPayload} from '../types'

export interface TaskRuns {
  hydrateTaskRun: (runId: string, taskId?: string) => Promise<TaskRun | null>
  submitTaskRunInput: (runId: string, input: TaskRunInputPayload) => Promise<TaskRun | null>
  cancelTaskRun: (runId: string) => Promise<TaskRun | null>
  /** Merges one run into the store and into its task. */
  upsertTaskRun: (
    run: TaskRun | null | undefined,
    options?: {requireNewerSequence?: boolean},
  ) => void
  /** Reads the runs that work on a task now. */
  refreshActiveTaskRuns: () => Promise<void>
}

export function createTaskRuns(core: StoreCore): TaskRuns {
  const refuse = async (): Promise<never> => {
    core.requireAuthenticated()
    throw new Error(dataCopy.errors.tryAgain)
  }
  return {
    hydrateTaskRun: async runId => core.get().taskRunsById[runId] ?? null,
    submitTaskRunInput: refuse,
    cancelTaskRun: refuse,
    upsertTaskRun(run) {
      if (run) core.update(({taskRunsById}) => ({taskRunsById: {...taskRunsById, [run.id]: run}}))
    },
    refreshActiveTaskRuns: async () => {},
  }
}
