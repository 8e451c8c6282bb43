import {ApiError, isRecord, UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
import {workspaceIdOf} from '../model/recordWorkspace'
import {textOrNull} from '../replyFields'
import type {AiAgent, AiAgentInput, Task} from '../types'
import {agentErrorCopy} from './copy'
import {patchTaskAgent} from './taskRunsApi'
import type {TaskRun} from '../model/aiTypes'

/** Parses an agent, or a record that contains one in `agent`; null without an ID. */
export function normalizeAiAgent(payload: unknown): AiAgent | null {
  if (!isRecord(payload)) return null
  const agent = isRecord(payload.agent) ? payload.agent : payload
  if (typeof agent.id !== 'string') return null
  const name = textOrNull(agent.name)
  return {
    ...agent,
    id: agent.id,
    name: name?.trim() ? name : 'Agent',
    instructions: textOrNull(agent.instructions),
    description: textOrNull(agent.description),
    avatar: textOrNull(agent.avatar) ?? textOrNull(agent.avatarUrl),
    avatarUrl: textOrNull(agent.avatarUrl),
    workspaceId: textOrNull(payload.workspaceId) ?? textOrNull(agent.workspaceId),
  }
}

/**
 * Parses the agents in a list or in the first of `fields` that contains one; undefined when there is no list.
 */
function findAgents(reply: unknown, fields: readonly string[]): AiAgent[] | undefined {
  const list = isRecord(reply)
    ? fields.map(field => reply[field]).find(value => Array.isArray(value))
    : reply
  return Array.isArray(list)
    ? list.map(normalizeAiAgent).filter(agent => agent !== null)
    : undefined
}

const ACCOUNT_FIELDS = ['agents', 'items']

const agentPath = (agentId: string) => `/ai-agents/${encodeURIComponent(agentId)}`

const bodyOf = ({name, instructions, avatar}: AiAgentInput) =>
  JSON.stringify({name, instructions, avatar})

export const getAiAgents = async (apiFetch: ApiFetch): Promise<AiAgent[]> =>
  findAgents(await apiFetch('/ai-agents'), ACCOUNT_FIELDS) ?? []

export const getWorkspaceAiAgents = async (
  apiFetch: ApiFetch,
  workspaceId: string,
): Promise<AiAgent[]> =>
  findAgents(await apiFetch(`/ai-agents/workspaces/${encodeURIComponent(workspaceId)}`), [
    'agents',
  ]) ?? []

export const getAiAgent = async (apiFetch: ApiFetch, agentId: string): Promise<AiAgent | null> =>
  normalizeAiAgent(await apiFetch(agentPath(agentId)))

export const postAiAgent = async (
  apiFetch: ApiFetch,
  input: AiAgentInput,
): Promise<AiAgent | null> =>
  normalizeAiAgent(await apiFetch('/ai-agents', {method: 'POST', body: bodyOf(input)}))

export const patchAiAgent = async (
  apiFetch: ApiFetch,
  agentId: string,
  input: AiAgentInput,
): Promise<AiAgent | null> =>
  normalizeAiAgent(await apiFetch(agentPath(agentId), {method: 'PATCH', body: bodyOf(input)}))

export async function deleteAiAgentRequest(apiFetch: ApiFetch, agentId: string): Promise<void> {
  const send = sendOnce(apiFetch, {
    async findResult(read) {
      const agents = findAgents((await read('/ai-agents')) ?? [], ACCOUNT_FIELDS)
      if (!agents) throw new TypeError('The reply holds no list')
      return agents.every(({id}) => id !== agentId)
    },
  })
  await send(agentPath(agentId), {method: 'DELETE'})
}

/** The service has no error code for this, so its message is searched, in English and Russian. */
function isAlreadyAttached(failure: unknown): boolean {
  if (!(failure instanceof ApiError)) return false
  if (failure.status === 409) return true
  if (failure.status !== 400 && failure.status !== 422) return false
  const errorText = `${failure.message} ${JSON.stringify(failure.payload ?? '')}`.toLowerCase()
  return ['already', 'attached', 'exists', 'подключ'].some(word => errorText.includes(word))
}

/** Gives an agent access to a workspace. Succeeds if it already has it. */
export async function attachAiAgentToWorkspace(
  apiFetch: ApiFetch,
  agentId: string,
  workspaceId: string,
): Promise<void> {
  try {
    await apiFetch(`${agentPath(agentId)}/workspaces/${encodeURIComponent(workspaceId)}`, {
      method: 'POST',
    })
  } catch (failure) {
    if (!isAlreadyAttached(failure)) throw failure
  }
}

/** Assigns a newly created task to an agent instead of a user. */
export async function assignCreatedTaskToAgent(
  apiFetch: ApiFetch,
  task: Task,
  agentId: string,
): Promise<{task: Task; run: TaskRun | null}> {
  const workspaceId = workspaceIdOf(task)
  if (workspaceId) await attachAiAgentToWorkspace(apiFetch, agentId, workspaceId)
  const reply = await patchTaskAgent(apiFetch, task.id, agentId)
  if (!isRecord(reply.task)) throw new UserFacingError(agentErrorCopy.assignmentUnconfirmed)
  const assigned = reply.task as Partial<Task>
  return {
    task: {
      ...task,
      ...assigned,
      assigneeId: null,
      assignee: null,
      assigneeAgentId: assigned.assigneeAgentId ?? agentId,
    },
    run: reply.run,
  }
}
