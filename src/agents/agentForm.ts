import {getAgentAvatarKey} from '@/data/ai/avatarKeys'
import type {AiAgent, AiAgentInput} from '@/data/types'
import {randomAgentAvatar} from '@/people/randomAvatar'

export interface AgentForm {
  name: string
  instructions: string
  /** The key of a built-in picture, or what an agent from elsewhere has in its place. */
  avatar: string
}

export const newAgentForm = (): AgentForm => ({
  name: '',
  instructions: '',
  avatar: randomAgentAvatar(),
})

export const toAgentForm = (
  {name, instructions, avatar, avatarUrl}: AiAgent,
  otherwise = randomAgentAvatar(),
): AgentForm => ({
  name,
  instructions: instructions?.trim() ?? '',
  avatar: avatar || avatarUrl || otherwise,
})

export const isAgentFormValid = ({name, instructions}: AgentForm): boolean =>
  name.trim() !== '' && instructions.trim() !== ''

export const areAgentFormsEqual = (one: AgentForm, other: AgentForm): boolean =>
  one.name === other.name && one.instructions === other.instructions && one.avatar === other.avatar

/**
 * An agent is saved whole. What the user left as the form was `filled` stays what another device has made of
 * it since.
 */
export function mergeAgentForm(agent: AiAgent, filled: AgentForm, form: AgentForm): AgentForm {
  const now = toAgentForm(agent, filled.avatar)
  return {
    name: form.name === filled.name ? now.name : form.name,
    instructions: form.instructions === filled.instructions ? now.instructions : form.instructions,
    avatar: form.avatar === filled.avatar ? now.avatar : form.avatar,
  }
}

export function toAgentInput(form: AgentForm, agentId: string | undefined): AiAgentInput {
  const name = form.name.trim()
  return {
    name,
    instructions: form.instructions.trim(),
    avatar: getAgentAvatarKey(form.avatar, agentId || name),
  }
}

/** The tasks tab with its sheet of agents, one of them pointed at. */
export const tasksAgentsReturnPath = (agentId?: string) =>
  `/(tabs)/tasks?agentsSheet=1${agentId ? `&agentHighlight=${encodeURIComponent(agentId)}` : ''}` as const
