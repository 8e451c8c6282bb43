import {useDataSelector} from '@/data/context'
import {workspaceIdOf} from '@/data/model/projectOf'
import {TaskRunSheet} from '../TaskRunSheet'
import {useAssigneeAgent} from './useAssigneeAgent'
import {findAgent, getCardRunId, summarizedRun} from './cardFacts'
import type {LayerProps} from './cardHost'

/** An agent's run on the row's task, as far as it has got. */
export function CardRunSheet({card: {task}, onClose}: LayerProps) {
  const runId = getCardRunId(task)
  const storedRun = useDataSelector(data => (runId === null ? undefined : data.taskRunsById[runId]))
  const run = storedRun ?? summarizedRun(task)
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
