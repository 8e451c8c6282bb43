/*
 * Checks the activity feed in three stages: parsing replies, building entries from them, and
 * running the whole feed. The first two use fixed replies. The feed tests mostly run against the
 * local service of `createStoreWorld`, where requests can be made to fail or be delayed; the last
 * one uses its own `apiFetch` to decide when each reply arrives.
 */
import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import type {ApiFetch} from '@/auth/types'
import type {Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {getUserActivity, getWorkspaceActivity, getWorkspaceMemberNames} from './api'
import {buildActivityEntries, countActivity} from './entries'
import {createActivityFeed} from './feed'

// The expected titles below are English texts.
beforeEach(() => i18n.setLanguage('en'))

/**
 * Gives the same reply to every request, whatever its path.
 */
const answering = (reply: unknown) => (async () => reply) as ApiFetch

/**
 * A valid entry by default, so that each case names only the fields that matter to it.
 */
const entry = (fields: object = {}) => ({
  id: '1',
  actorUserId: 'anna',
  entityType: 'task',
  entityId: 'milk',
  eventType: 'task.created',
  createdAt: '2025-03-10T08:00:00.000Z',
  ...fields,
})

// Parsing replies

test.each<[string, unknown, number, string | null]>([
  ['a bare list', [entry()], 1, null],
  ['a page', {items: [entry()], nextCursor: ' next '}, 1, 'next'],
  ['a page in an envelope', {data: {items: [entry()], nextCursor: 'next'}}, 1, null],
  ['a field that is no list', {activities: 'none', items: [entry()], nextCursor: 7}, 1, null],
  ['nothing', undefined, 0, null],
  ['entries without an id or a time', [entry({id: 42}), entry({createdAt: ' '}), null], 0, null],
])('activity comes as %s', async (_case, reply, count, nextCursor) => {
  const page = await getUserActivity(answering(reply))
  expect([page.items.length, page.nextCursor]).toEqual([count, nextCursor])
})

test('a project’s activity gets the project’s ID unless it has one', async () => {
  // The second entry also has a list as its payload, which must still yield the normalized null
  // fields.
  const reply = [entry(), entry({id: '2', workspaceId: 'other', payload: ['?']})]
  expect(await getWorkspaceActivity(answering(reply), 'house')).toMatchObject([
    {workspaceId: 'house'},
    {workspaceId: 'other', payload: {assigneeId: null, completedAt: null}},
  ])
})

test.each<[string, unknown, object]>([
  [
    'a later list wins',
    {
      members: [{userId: 'anna', user: {firstName: 'Anna', lastName: 'S.'}}],
      collaborators: [{id: 'anna', name: 'Anna Sokolova'}, {user: {id: 'b', email: 'b@x.org'}}],
    },
    {anna: 'Anna Sokolova', b: 'b@x.org'},
  ],
  ['by their ids', {users: {anna: {name: 'Anna'}, x: 'no'}}, {anna: 'Anna'}],
  ['without any list', {anna: {fullName: 'Anna'}, role: 'owner'}, {anna: 'Anna'}],
  ['in an envelope', {data: {members: [{id: 'anna', name: 'Anna'}]}}, {anna: 'Anna'}],
  ['no object', [], {}],
])('members come %s', (_case, reply, names) => {
  // In the first case, Anna is in both lists and the name from `collaborators` wins; the other
  // person's ID is found only in the nested `user`.
  expect(Object.fromEntries(getWorkspaceMemberNames(reply))).toEqual(names)
})

// Building entries

test('each kind of activity has a text, and unknown ones are ignored', async () => {
  // Only four of the six items become entries: "note.created" is no action of the kind "task", and
  // "soon" is no valid time.
  const {items} = await getUserActivity(
    answering([
      entry({payload: {title: ' Milk '}}),
      entry({id: '2', entityType: 'callRecording', eventType: 'callRecording.created'}),
      entry({
        id: '3',
        entityType: 'workspace',
        eventType: 'workspace.updated',
        workspaceId: 'house',
      }),
      entry({id: '4', actorUserId: 'x', workspaceId: 'w', workspaceName: 'Trip'}),
      entry({id: '5', eventType: 'note.created'}),
      entry({id: '6', createdAt: 'soon'}),
    ]),
  )
  const house = {id: 'house', name: 'House', color: '#111', bgColor: '#eee'} as Workspace
  const entries = buildActivityEntries(items, {
    user: {id: 'anna', firstName: 'Anna'} as {id: string},
    workspaces: [house],
    memberNames: new Map(),
  })
  // All entries have the same time, so the stable sort keeps them in the order of the reply.
  expect(entries.map(({title, subtitle, context}) => [title, subtitle, context])).toEqual([
    ['Anna created a task', 'Milk', 'Personal'],
    ['Anna recorded a meeting', 'Untitled note', 'Personal'],
    ['Anna updated a project', 'Untitled project', 'Project: House'],
    ['Member created a task', 'Untitled task', 'Project: Trip'],
  ])
  // Personal entries have no chip. "Trip" is named by its entry but isn't among the workspaces, so
  // it gets the default color.
  expect(entries.map(({contextChip}) => contextChip?.color)).toEqual([
    undefined,
    undefined,
    '#111',
    '#8C7863',
  ])
  // Creating a task isn't counted, so the two task entries give 0. The call recording counts as a
  // note.
  expect(countActivity(entries)).toEqual({task: 0, event: 0, note: 1, phase: 1})
})

// The feed, against the local service

async function openFeed() {
  const world = createStoreWorld()
  const {control, request} = world
  const boris = world.signIn('boris@example.com')
  const {id: workspaceId} = request<{id: string}>('POST', '/workspaces', {name: 'House'})
  const {inviteUrl} = request<{inviteUrl: string}>(
    'POST',
    `/workspace-sharing/access/${workspaceId}/invites`,
    {role: 'editor'},
  )
  // Boris must join the project first, so that he can add tasks to it as another member.
  boris.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  const device = world.addDevice()
  const {apiFetch} = device.facts
  // With no workspaces on the device, the feed can learn the name of Boris only by requesting the
  // project's members.
  const feed = createActivityFeed(() => ({
    apiFetch,
    user: {id: world.userId},
    workspaces: [],
  }))
  let count = 0
  const addTask = (account: Pick<typeof boris, 'request'>, title: string) => {
    count += 1
    // Pads the counter to 12 digits, so each task gets its own ID, the first one ending in
    // 000000000001.
    const id = `11111111-1111-4111-8111-${String(count).padStart(12, '0')}`
    account.request('PUT', `/tasks/${id}`, {title, workspaceId, updatedAt: null})
  }
  return {
    ...world,
    control,
    device,
    boris,
    feed,
    addTask,
    titles: () => feed.get().entries.map(({title, subtitle}) => `${title}: ${subtitle}`),
  }
}

test('an entry in a shared project shows the name of the other member', async () => {
  const {feed, boris, addTask, titles} = await openFeed()
  addTask(boris, 'Bread')
  await feed.reload()
  expect(titles()).toEqual(['boris created a task: Bread'])
  expect(feed.get().loadStatus).toBe('ready')
})

test('if names can’t be loaded, the entries are shown without them and an error appears once', async () => {
  const {feed, boris, addTask, titles, control} = await openFeed()
  addTask(boris, 'Bread')
  control.intercept({method: 'GET', path: '/workspace-sharing/access/*', status: 500})
  await feed.reload()
  expect(titles()).toEqual(['Member created a task: Bread'])
  expect(feed.get().loadStatus).toBe('partial')
  await feed.reload()
  // The project is marked as requested even after a failure, so this reload doesn't ask for its
  // names again and has nothing to report.
  expect(feed.get().loadStatus).toBe('ready')
})

test('missing names in a deleted project aren’t an error', async () => {
  const {feed, boris, addTask, titles, control} = await openFeed()
  addTask(boris, 'Bread')
  // A 404 means that the project is gone, so the feed stays "ready" although the name is missing.
  control.intercept({method: 'GET', path: '/workspace-sharing/access/*', status: 404, times: 2})
  await feed.reload()
  expect(titles()).toEqual(['Member created a task: Bread'])
  expect(feed.get().loadStatus).toBe('ready')
})

test('a failed reload keeps the entries, and is an error if there are none', async () => {
  const {feed, device, addTask, ...world} = await openFeed()
  device.setOnline(false)
  await feed.reload()
  expect(feed.get()).toMatchObject({loadStatus: 'error', entries: []})
  device.setOnline(true)
  addTask(world, 'Milk')
  await feed.reload()
  device.setOnline(false)
  await feed.reload()
  // The same failure is "partial" here and "error" above, because entries were already shown when
  // this reload began.
  expect(feed.get()).toMatchObject({loadStatus: 'partial', entries: [{subtitle: 'Milk'}]})
})

test('an older page is ignored if the feed was reloaded meanwhile', async () => {
  const {feed, control, addTask, clock, ...world} = await openFeed()
  for (let count = 0; count < 60; count += 1) addTask(world, `Task ${count}`)
  await feed.reload()
  expect(feed.get()).toMatchObject({hasMore: true, entries: {length: 50}})
  control.intercept({method: 'GET', path: '/activity', delayMs: 1000})
  const late = feed.loadMore()
  // Lets the request for the older page start before the reload aborts it.
  await flushPromises()
  await feed.reload()
  await clock.advance(1000)
  await late
  // The late page would have made 60 entries. `loadMore` still resets `isLoadingMore` after an
  // abort; otherwise the next call would return at once.
  expect(feed.get()).toMatchObject({isLoadingMore: false, entries: {length: 50}})
  await feed.loadMore()
  // The 10 remaining tasks follow the first page of 50.
  expect(feed.get()).toMatchObject({hasMore: false, entries: {length: 60}})
})

test('a failed page stays reported when the member names arrive later', async () => {
  // Held back by hand, so that the reload is still waiting for names while the older page fails.
  const names = Promise.withResolvers<object>()
  const feed = createActivityFeed(() => ({
    async apiFetch(path) {
      if (!path.includes('/activity')) return names.promise
      if (path.includes('before=')) throw new TypeError('Failed to fetch')
      return {items: [entry({workspaceId: 'house'})], nextCursor: 'older'}
    },
    user: null,
    workspaces: [],
  }))
  const reloaded = feed.reload()
  // After this, the first page is shown and its cursor is set; without a cursor, `loadMore` would
  // do nothing.
  await flushPromises()
  await feed.loadMore()
  names.resolve({users: {anna: {name: 'Anna'}}})
  await reloaded
  // The names load successfully, but the reload finds the error message of the failed page and
  // leaves the status alone.
  expect(feed.get()).toMatchObject({loadStatus: 'partial', entries: {length: 1}})
})
