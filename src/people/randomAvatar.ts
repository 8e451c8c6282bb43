import {AGENT_AVATAR_KEYS} from '@/data/ai/avatarKeys'

/** Returns a random avatar that differs from the current one. */
export function randomAgentAvatar(current?: unknown): string {
  const others = AGENT_AVATAR_KEYS.filter(key => key !== current)
  return others[Math.floor(Math.random() * others.length)]!
}
