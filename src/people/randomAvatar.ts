import {AGENT_AVATAR_KEYS} from '@/data/ai/avatarKeys'

/** A picture by chance, another one than the current. */
export function randomAgentAvatar(current?: unknown): string {
  const others = AGENT_AVATAR_KEYS.filter(key => key !== current)
  return others[Math.floor(Math.random() * others.length)]!
}
