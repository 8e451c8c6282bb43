import {useEffect} from 'react'
import {useDataSelector} from '@/data/context'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {AiAgent, Task} from '@/data/types'
import {findAgent, getAssigneeAgentId} from './taskCardDetails'

/**
 * Returns the task's agent, or finds it in the store. Loads the project's agents if it is missing.
 */
export function useAssigneeAgent(task: Task): AiAgent | null {
  const workspaceId = workspaceIdOf(task)
  const agentId = task.assigneeAgent ? null : getAssigneeAgentId(task)
  const agent = useDataSelector(data => findAgent(data, workspaceId, agentId))
  const loadAiAgents = useDataSelector(data => data.loadAiAgents)
  const isMissing = agentId !== null && agent === undefined
  useEffect(() => {
    if (isMissing && workspaceId !== null) loadAiAgents(workspaceId).catch(() => {})
  }, [isMissing, workspaceId, loadAiAgents])
  return task.assigneeAgent ?? agent ?? null
}
