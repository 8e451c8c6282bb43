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

/** Dictation in progress counts as instructions, so that the form can be submitted. */
export const isAgentFormValid = ({name, instructions}: AgentForm, isListening = false): boolean =>
  name.trim() !== '' && (isListening || instructions.trim() !== '')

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
