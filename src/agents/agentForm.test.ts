import {AGENT_AVATAR_KEYS} from '@/data/ai/avatarKeys'
import {mergeDraftIntoForm} from '@/editors/draftPersistence'
import {toAgentForm, isAgentFormValid, tasksAgentsReturnPath, toAgentInput} from './agentForm'

test('an agent needs a name and instructions, which are trimmed before saving', () => {
  const form = {name: ' Редактор ', instructions: '\nПиши просто ', avatar: AGENT_AVATAR_KEYS[4]!}
  expect(isAgentFormValid(form)).toBe(true)
  expect(isAgentFormValid({...form, name: '  '})).toBe(false)
  expect(isAgentFormValid({...form, instructions: '\n'})).toBe(false)
  expect(isAgentFormValid({...form, instructions: '\n'}, true)).toBe(true)
  expect(toAgentInput(form, undefined)).toEqual({
    name: 'Редактор',
    instructions: 'Пиши просто',
    avatar: AGENT_AVATAR_KEYS[4],
  })
})

test('an unknown avatar is replaced by a built-in one that depends only on the agent’s ID', () => {
  const form = {name: 'Редактор', instructions: 'Пиши', avatar: 'https://example.com/one.png'}
  const {avatar} = toAgentInput(form, 'agent-1')
  expect(AGENT_AVATAR_KEYS).toContain(avatar)
  expect(toAgentInput({...form, avatar: 'https://example.com/two.png'}, 'agent-1').avatar).toBe(
    avatar,
  )
})

test('saving a new name keeps changes from another device', () => {
  const blank = {id: 'agent-1', description: null, avatar: null, avatarUrl: null, workspaceId: null}
  const filled = toAgentForm({...blank, name: 'Редактор', instructions: 'Пиши просто'})
  const agent = {...blank, name: 'Корректор', instructions: 'Ищи опечатки'}
  const form = {...filled, name: 'Автор'}
  expect(mergeDraftIntoForm({form, filled}, toAgentForm(agent, filled.avatar))).toEqual({
    name: 'Автор',
    instructions: 'Ищи опечатки',
    avatar: filled.avatar,
  })
})

test('the return path encodes the agent’s ID', () => {
  expect(tasksAgentsReturnPath()).toBe('/(tabs)/tasks?agentsSheet=1')
  expect(tasksAgentsReturnPath('a&b')).toBe('/(tabs)/tasks?agentsSheet=1&agentHighlight=a%26b')
})
