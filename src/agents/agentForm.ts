import {getAgentAvatarKey} from '@/data/ai/avatarKeys'
import type {AiAgent, AiAgentInput} from '@/data/types'
import {randomAgentAvatar} from './randomAvatar'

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

export const formOfAgent = ({name, instructions, avatar, avatarUrl}: AiAgent): AgentForm => ({
  name,
  instructions: instructions?.trim() ?? '',
  avatar: avatar || avatarUrl || randomAgentAvatar(),
})

export const isComplete = ({name, instructions}: AgentForm): boolean =>
  name.trim() !== '' && instructions.trim() !== ''

export const isSameForm = (one: AgentForm, other: AgentForm): boolean =>
  one.name === other.name && one.instructions === other.instructions && one.avatar === other.avatar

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

// Dictation into a field that may hold text already

/** The text with the dictated one on a new line, unless it ends with it. */
export function appendAgentVoiceText(current: string, dictated: string): string {
  const added = dictated.trim()
  if (added === '') return current
  const kept = current.trimEnd()
  if (kept === '') return added
  return kept.endsWith(added) ? current : `${kept}\n${added}`
}

export interface Dictation {
  /** What stood in the field when the recording began. */
  base: string
  /** What this recording has given so far. */
  collected: string
}

/** Each piece rewrites only what was dictated, and never what was typed before. */
export function hearDictated(
  dictation: Dictation,
  text: string,
  mode: 'append' | 'replace' = 'append',
): Dictation {
  const heard = text.trim()
  if (heard === '') return dictation
  const before = mode === 'append' ? dictation.collected : ''
  return {...dictation, collected: [before, heard].filter(Boolean).join('\n')}
}
