import {AGENT_AVATAR_KEYS} from '@/data/ai/avatarKeys'
import {randomAgentAvatar} from './randomAvatar'

test('the new avatar always differs from the current one', () => {
  const current = AGENT_AVATAR_KEYS[20]
  const drawn = new Set(Array.from({length: 2000}, () => randomAgentAvatar(current)))
  expect([drawn.size, drawn.has(current!)]).toEqual([20, false])
})
