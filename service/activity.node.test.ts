import {createVirtualClock} from '../testing/virtualClock'
import {DAY, HOUR} from './records/time'
import {createTestService, type TestDevice} from './testing'

interface Activity {
  items: {
    eventType: string
    actorUserId: string
    workspaceName: string | null
    payload: {title?: string}
  }[]
  nextCursor: string | null
}

const read = (device: TestDevice, query = '') =>
  device.request<Activity>('GET', `/activity${query}`)
const eventsOf = (device: TestDevice) => read(device).items.map(({eventType}) => eventType)

const task = {title: 'Milk', updatedAt: null}
const TASK = '/tasks/11111111-1111-4111-8111-111111111111'
const NOTE = '/notes/22222222-2222-4222-8222-222222222222'

test('lists everything that the user did, newest first', () => {
  const anna = createTestService()
  anna.request('PUT', TASK, task)
  anna.request('PATCH', TASK, {completedAt: '2026-01-01T10:00:00.000Z'})
  anna.request('PATCH', TASK, {completedAt: null, deadline: '2026-02-01T10:00:00.000Z'})
  anna.request('DELETE', TASK)
  expect(eventsOf(anna)).toEqual([
    'task.deleted',
    'task.deadline_changed',
    'task.reopened',
    'task.completed',
    'task.created',
  ])
  expect(read(anna).items[0]).toMatchObject({actorUserId: anna.userId, payload: {title: 'Milk'}})
})

test('updates of a note within an hour are one entry', async () => {
  const clock = createVirtualClock()
  const anna = createTestService({now: () => clock.now(), accessTokenLifetimeMs: DAY})
  let updatedAt: unknown = null
  const write = (title: string) => {
    updatedAt = anna.request('PUT', NOTE, {title, updatedAt}).updatedAt
  }
  for (const title of ['T', 'Tr', 'Trip']) write(title)
  await clock.advance(2 * HOUR)
  write('Trip to Spain')
  expect(eventsOf(anna)).toEqual(['note.updated', 'note.updated', 'note.created'])
})

test('members see the activity of their project, but not each other’s private records', () => {
  const anna = createTestService()
  const boris = anna.signIn('boris@example.com')
  const {id} = anna.request<{id: string}>('POST', '/workspaces', {name: 'House'})
  const {inviteUrl} = anna.request<{inviteUrl: string}>(
    'POST',
    `/workspace-sharing/access/${id}/invites`,
    {role: 'editor'},
  )
  boris.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  anna.request('PUT', NOTE, {title: 'Diary', updatedAt: null})
  boris.request('PUT', TASK, {...task, workspaceId: id})
  expect(read(anna).items[0]).toMatchObject({actorUserId: boris.userId, workspaceName: 'House'})
  expect(eventsOf(boris)).toEqual(['task.created'])
})

test('records deleted with their project have no entries of their own', () => {
  const anna = createTestService()
  const {id} = anna.request<{id: string}>('POST', '/workspaces', {name: 'House'})
  anna.request('PUT', TASK, {...task, workspaceId: id})
  anna.request('DELETE', `/workspaces/${id}`)
  expect(eventsOf(anna)).toEqual(['task.created'])
})

test('pages have no gaps or duplicates, even with equal timestamps', () => {
  const anna = createTestService({now: () => 1_700_000_000_000})
  for (let count = 10; count < 20; count += 1) {
    anna.request('PUT', TASK.replace(/1{12}$/, `1111111111${count}`), {...task, title: `${count}`})
  }
  const titles: unknown[] = []
  for (let cursor: string | null = ''; cursor !== null;) {
    const page = read(anna, `?limit=4&before=${encodeURIComponent(cursor)}`)
    titles.push(...page.items.map(({payload}) => payload.title))
    cursor = page.nextCursor
  }
  expect(titles).toEqual(['19', '18', '17', '16', '15', '14', '13', '12', '11', '10'])
})
