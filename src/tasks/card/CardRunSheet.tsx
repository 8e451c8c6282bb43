import {useRouter} from 'expo-router'
import {AgentTaskRunSheet, type AgentTaskRunSheetProps} from '@/agents/AgentTaskRunSheet'
import {taskRunCopy} from '@/agents/copy'
import {useDataSelector} from '@/data/context'
import {getSafeInternalNotificationRoute} from '@/notifications/payloads'
import {getWorkspaceId} from '../listLogic'
import {useAssigneeAgent} from './AssigneeBadge'
import {findAgent, getAssigneeAgentId, getCardRunId, summarizedRun} from './cardFacts'
import type {LayerProps} from './cardHost'

/** An agent's run on the row's task, as far as it has got. */
export function CardRunSheet({card: {task}, onClose}: LayerProps) {
  const router = useRouter()
  const runId = getCardRunId(task)
  const storedRun = useDataSelector(data => (runId === null ? undefined : data.taskRunsById[runId]))
  const run = storedRun ?? summarizedRun(task)
  const assignedAgent = useAssigneeAgent(task)
  const runAgent = useDataSelector(data =>
    findAgent(data, getWorkspaceId(task), run?.agentId ?? null),
  )
  const submitTaskRunInput = useDataSelector(data => data.submitTaskRunInput)
  const cancelTaskRun = useDataSelector(data => data.cancelTaskRun)
  const assignTaskAgent = useDataSelector(data => data.assignTaskAgent)
  if (!run) return null

  const openResult: AgentTaskRunSheetProps['onOpenResult'] = ({noteId: resultNoteId, url}) => {
    onClose()
    const noteId = task.noteId || resultNoteId
    const route = noteId
      ? `/notes?openNoteId=${encodeURIComponent(noteId)}`
      : getSafeInternalNotificationRoute(url)
    if (route) router.push(route as '/notes')
  }
  const retry = async () => {
    const agentId = run.agentId || getAssigneeAgentId(task)
    if (!agentId) throw new Error(taskRunCopy.retryFailed)
    await assignTaskAgent(task.id, agentId)
  }
  return (
    <AgentTaskRunSheet
      visible
      task={task}
      run={run}
      agent={assignedAgent ?? runAgent ?? null}
      onClose={onClose}
      onSubmitInput={payload => submitTaskRunInput(run.id, payload)}
      onCancel={() => cancelTaskRun(run.id)}
      onOpenResult={openResult}
      onRetry={retry}
    />
  )
}
