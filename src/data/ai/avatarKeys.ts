import {hashText} from '../model/hashText'

/** The built-in agent avatars, "tandeo-agent-avatar-01" to "tandeo-agent-avatar-21". */
export const AGENT_AVATAR_KEYS: readonly string[] = Array.from(
  {length: 21},
  (_, index) => `tandeo-agent-avatar-${String(index + 1).padStart(2, '0')}`,
)

/** Avatar names of older agents, which map to the first keys in this order. */
const LEGACY_NAMES = ['spark', 'bot', 'search', 'brain', 'idea', 'wand']

export const isAgentAvatarKey = (value: unknown): value is string =>
  typeof value === 'string' && AGENT_AVATAR_KEYS.includes(value)

const hashKey = (text: string): string =>
  AGENT_AVATAR_KEYS[hashText(text) % AGENT_AVATAR_KEYS.length]!

/** Returns the built-in avatar for a value. An unknown value gets one derived from `seed`. */
export function getAgentAvatarKey(value: unknown, seed?: unknown): string {
  if (isAgentAvatarKey(value)) return value
  const older = typeof value === 'string' ? LEGACY_NAMES.indexOf(value) : -1
  if (older !== -1) return AGENT_AVATAR_KEYS[older]!
  const text = [seed, value].find(one => typeof one === 'string' && one !== '')
  return hashKey((text as string | undefined) ?? 'agent')
}
