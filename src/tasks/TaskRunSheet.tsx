import {useRouter} from 'expo-router'
import {AgentTaskRunSheet} from '@/agents/runs/AgentTaskRunSheet'
import {taskRunCopy} from '@/agents/runs/copy'
import type {AgentTaskRunSheetProps} from '@/agents/runs/useRunSheet'
import {UserFacingError} from '@/auth/api/errors'
import type {TaskRun} from '@/data/model/aiTypes'
import {useDataSelector} from '@/data/context'
import type {AiAgent, Task} from '@/data/types'
import {getSafeInternalNotificationRoute} from '@/notifications/payloads'
import {getAssigneeAgentId} from './card/taskCardDetails'

interface TaskRunSheetProps {
  task: Task
  run: TaskRun
  agent: AiAgent | null
  /** When set, opened as the result instead of the run's own note. */
  noteId?: string | null
  onClose: () => void
}

/** Shows an agent's run on a task, with actions to answer, cancel, retry or open the result. */
export function TaskRunSheet({task, run, agent, noteId, onClose}: TaskRunSheetProps) {
  const router = useRouter()
  const submitTaskRunInput = useDataSelector(data => data.submitTaskRunInput)
  const cancelTaskRun = useDataSelector(data => data.cancelTaskRun)
  const assignTaskAgent = useDataSelector(data => data.assignTaskAgent)

  const openResult: AgentTaskRunSheetProps['onOpenResult'] = result => {
    onClose()
    const resultNoteId = noteId || result.noteId
    const route = resultNoteId
      ? `/notes?openNoteId=${encodeURIComponent(resultNoteId)}`
      : getSafeInternalNotificationRoute(result.url)
    if (route) router.push(route as '/notes')
  }
  const retry = async () => {
    const agentId = run.agentId || getAssigneeAgentId(task)
    if (!agentId) throw new UserFacingError(taskRunCopy.retryFailed)
    await assignTaskAgent(task.id, agentId)
  }
  return (
    <AgentTaskRunSheet
      visible
      task={task}
      run={run}
      agent={agent}
      onClose={onClose}
      onSubmitInput={payload => submitTaskRunInput(run.id, payload)}
      onCancel={() => cancelTaskRun(run.id)}
      onOpenResult={openResult}
      onRetry={retry}
    />
  )
}
