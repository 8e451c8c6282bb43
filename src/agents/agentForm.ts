import {getAgentAvatarKey} from '@/data/ai/avatarKeys'
import type {AiAgent, AiAgentInput} from '@/data/types'
import {randomAgentAvatar} from '@/people/randomAvatar'

export interface AgentForm {
  name: string
  instructions: string
  /** Key of a built-in avatar, or another value such as an image URL. */
  avatar: string
}

export const newAgentForm = (): AgentForm => ({
  name: '',
  instructions: '',
  avatar: randomAgentAvatar(),
})

export const toAgentForm = (
  {name, instructions, avatar, avatarUrl}: AiAgent,
  fallbackAvatar = randomAgentAvatar(),
): AgentForm => ({
  name,
  instructions: instructions?.trim() ?? '',
  avatar: avatar || avatarUrl || fallbackAvatar,
})

export const isAgentFormValid = ({name, instructions}: AgentForm): boolean =>
  name.trim() !== '' && instructions.trim() !== ''

export const areAgentFormsEqual = (one: AgentForm, other: AgentForm): boolean =>
  one.name === other.name && one.instructions === other.instructions && one.avatar === other.avatar

/**
 * Merges the user's edits into the latest version of the agent, because saving sends all fields.
 * Fields that still equal `initialForm` keep changes from another device.
 */
export function mergeAgentForm(agent: AiAgent, initialForm: AgentForm, form: AgentForm): AgentForm {
  const latest = toAgentForm(agent, initialForm.avatar)
  return {
    name: form.name === initialForm.name ? latest.name : form.name,
    instructions:
      form.instructions === initialForm.instructions ? latest.instructions : form.instructions,
    avatar: form.avatar === initialForm.avatar ? latest.avatar : form.avatar,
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

/** Returns the URL of the tasks tab with the agents sheet open and an agent highlighted. */
export const tasksAgentsReturnPath = (agentId?: string) =>
  `/(tabs)/tasks?agentsSheet=1${agentId ? `&agentHighlight=${encodeURIComponent(agentId)}` : ''}` as const
