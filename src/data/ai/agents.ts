import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'
import type {AiAgent, AiAgentInput, Task, TaskRun} from '../types'

export interface AgentOperations {
  loadAiAgents: (workspaceId: string) => Promise<AiAgent[]>
  loadAccountAiAgents: (options?: {force?: boolean}) => Promise<AiAgent[]>
  loadAiAgent: (agentId: string) => Promise<AiAgent | null>
  createAiAgent: (input: AiAgentInput) => Promise<AiAgent>
  updateAiAgent: (agentId: string, patch: AiAgentInput) => Promise<AiAgent>
  duplicateAiAgent: (agentId: string) => Promise<AiAgent>
  deleteAiAgent: (agentId: string) => Promise<void>
  assignTaskAgent: (taskId: string, agentId: string) => Promise<{task: Task; run: TaskRun | null}>
  /** Gives a task that the service has just created to an agent; changes nothing in the store. */
  assignCreatedTask: (task: Task, agentId: string) => Promise<{task: Task; run: TaskRun | null}>
}

export function createAgentOperations(core: StoreCore): AgentOperations {
  const refuse = async (): Promise<never> => {
    core.requireAuthenticated()
    throw new Error(dataCopy.errors.tryAgain)
  }
  return {
    loadAiAgents: async () => [],
    loadAccountAiAgents: async () => core.get().aiAgents,
    loadAiAgent: async agentId => core.get().aiAgents.find(({id}) => id === agentId) ?? null,
    createAiAgent: refuse,
    updateAiAgent: refuse,
    duplicateAiAgent: refuse,
    deleteAiAgent: refuse,
    assignTaskAgent: refuse,
    assignCreatedTask: refuse,
  }
}
