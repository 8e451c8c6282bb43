import {fireEvent, render, screen} from '@testing-library/react-native'
import type {AiAgent, WorkspaceMember} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {AgentAvatar} from './AgentAvatar'
import {getInitials, getPersonName} from './taskAssignee'
import {TaskAssigneePopover} from './TaskAssigneePopover'

beforeAll(() => i18n.setLanguage('en'))

const agent = {id: 'a', name: 'Scout', description: 'Finds things'} as AiAgent
const me: WorkspaceMember = {userId: 'me', role: 'owner', user: {id: 'me', name: 'Anna Berg'}}
const colleague: WorkspaceMember = {userId: 'olaf', role: null}

const open = async (members: WorkspaceMember[], chosen: unknown[]) =>
  render(
    <ScreenFrame>
      <TaskAssigneePopover
        members={members}
        agents={[agent]}
        currentUserId="me"
        selectedAgentId="a"
        onChooseAssignee={member => chosen.push(member)}
        onChooseAgent={one => chosen.push(one)}
      />
    </ScreenFrame>,
  )

test('a task can be unassigned or assigned to an agent or a person', async () => {
  const chosen: unknown[] = []
  await open([me, colleague], chosen)
  for (const name of ['Unassigned', 'Assign agent Scout', 'Assign to: Anna Berg (You)']) {
    await fireEvent.press(screen.getByRole('button', {name}))
  }
  await fireEvent.press(screen.getByText('olaf'))
  expect(chosen).toEqual([null, agent, me, colleague])
  expect(screen.getAllByRole('button', {selected: true})).toHaveLength(1)
})

test('without other members, only agents are listed', async () => {
  await open([me], [])
  expect(screen.queryByText('People')).toBeNull()
  expect(
    screen.getByTestId('task-assignee-popover-unassigned-icon-agent-artwork', {
      includeHiddenElements: true,
    }),
  ).toBeOnTheScreen()
})

test.each([
  ['only a first name', {firstName: 'Anna', lastName: null}, 'Anna', 'A'],
  ['leading spaces and three words', {name: '  anna maria berg'}, '  anna maria berg', 'AM'],
  ['only an email address', {email: 'anna@x.org'}, 'anna@x.org', 'A'],
  ['no data', null, 'u-1', 'U'],
])('a person with %s', (_situation, user, name, initials) => {
  expect(getPersonName(user, 'u-1')).toBe(name)
  expect(getInitials(name)).toBe(initials)
})

test('an agent’s remote picture that fails to load is replaced by a built-in one until its URL changes', async () => {
  const renderAvatar = (avatar: string) => (
    <ScreenFrame>
      <AgentAvatar agent={{id: 'agent', name: 'Scout', avatar}} />
    </ScreenFrame>
  )
  const picture = () => screen.getByTestId('avatar-image-tandeo-agent-avatar-13')
  const {rerender} = await render(renderAvatar('https://x.org/1.png'))
  expect(picture().props.source).toEqual({uri: 'https://x.org/1.png'})
  await fireEvent(picture(), 'error')
  expect(picture().props.source).not.toHaveProperty('uri', 'https://x.org/1.png')
  await rerender(renderAvatar('https://x.org/2.png'))
  expect(picture().props.source).toEqual({uri: 'https://x.org/2.png'})
  expect(screen.getByRole('image', {name: 'Scout'})).toBeOnTheScreen()
})
