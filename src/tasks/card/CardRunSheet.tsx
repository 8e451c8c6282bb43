import {useDataSelector} from '@/data/context'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {TaskRunSheet} from '../TaskRunSheet'
import {useAssigneeAgent} from './useAssigneeAgent'
import {findAgent, getCardRunId, getFallbackTaskRun} from './taskCardDetails'
import type {TaskCardOverlayProps} from './taskCardOverlays'

/** Shows the agent's run on the row's task. */
export function CardRunSheet({card: {task}, onClose}: TaskCardOverlayProps) {
  const runId = getCardRunId(task)
  const storedRun = useDataSelector(data => (runId === null ? undefined : data.taskRunsById[runId]))
  const run = storedRun ?? getFallbackTaskRun(task)
  const assignedAgent = useAssigneeAgent(task)
  const runAgent = useDataSelector(data =>
    findAgent(data, workspaceIdOf(task), run?.agentId ?? null),
  )
  return (
    run && (
      <TaskRunSheet
        task={task}
        run={run}
        agent={assignedAgent ?? runAgent ?? null}
        noteId={task.noteId}
        onClose={onClose}
      />
    )
  )
}
