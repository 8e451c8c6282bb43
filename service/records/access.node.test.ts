import {toBase64} from '../../src/note-editor/page/base64'
import {createSeedUpdate} from '../../src/note-editor/page/sharedDocument'
import {createTestService} from '../testing'

type Fields = Record<string, unknown>

/** Starts a workspace with a second member. */
function startShared(role: 'editor' | 'viewer' = 'viewer') {
  const owner = createTestService({now: () => Date.parse('2026-03-10T08:00:00.000Z')})
  const {id} = owner.request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
  const path = `/workspace-sharing/access/${id}/invites`
  const {inviteUrl} = owner.request<{inviteUrl: string}>('POST', path, {role})
  const member = owner.signIn('member@example.com')
  member.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  return {owner, member, workspaceId: id}
}

test('a workspace is shared as long as it has another member', () => {
  const {owner, member, workspaceId} = startShared('editor')
  const read = () => owner.request<Fields[]>('GET', '/workspaces')[0]
  expect(read()).toMatchObject({visibility: 'Shared'})
  member.request('DELETE', `/workspaces/${workspaceId}`)
  expect(read()).toMatchObject({visibility: 'Private'})
})

/** Returns the phases without their merge base. */
const planOf = ({phases}: Fields) =>
  (phases as Fields[]).map(phase => ({...phase, asRead: undefined}))

test('two members who edit the same plan both keep their changes', () => {
  const {owner, member, workspaceId} = startShared('editor')
  const path = `/workspaces/${workspaceId}`
  const phases = ['hull', 'mast', 'sails'].map(id => ({id, title: id, result: 'Dry'}))
  const [hull, mast, sails] = owner.request<{phases: Fields[]}>('PATCH', path, {phases}).phases
  owner.request('PATCH', path, {phases: [hull, {...mast, title: 'Tall mast'}, sails]})
  const {result: _, ...rest} = mast!
  const saved = member.request<Fields>('PATCH', path, {
    phases: [{...hull, title: 'Oak'}, rest, sails],
  })
  expect(planOf(saved)).toEqual([
    {...phases[0], title: 'Oak'},
    {id: 'mast', title: 'Tall mast'},
    phases[2],
  ])
})

test('a plan edited offline undoes no changes that others made since', () => {
  const phase = (id: string, status: string, title = id) => ({id, title, status})
  const {owner, member, workspaceId} = startShared('editor')
  const save = (who: Pick<typeof owner, 'request'>, phases: object[]) =>
    planOf(who.request<Fields>('PATCH', `/workspaces/${workspaceId}`, {phases}))
  save(owner, [phase('a', 'current'), phase('b', 'planned')])
  const completedAt = '2026-03-10T09:00:00.000Z'
  const done = {...phase('a', 'done'), completedAt}
  save(owner, [done, phase('b', 'current'), phase('c', 'planned')])
  expect(save(member, [phase('a', 'current', 'Renamed'), phase('b', 'planned')])).toEqual([
    {...done, title: 'Renamed'},
    phase('b', 'current'),
    phase('c', 'planned'),
  ])
})

describe('a changed occurrence', () => {
  const at = '2026-03-12T09:00:00.000Z'
  function startSeries() {
    const shared = startShared('editor')
    const {owner, workspaceId} = shared
    const recurrence = {
      rrule: 'FREQ=DAILY;COUNT=5',
      dtstart: '2026-03-11T09:00:00',
      timezone: 'UTC',
    }
    const series = {title: 'Полив', workspaceId, recurrence}
    const {id} = owner.request<{id: string}>('POST', '/tasks/series', series)
    const occurrence = `/tasks/series/${id}/occurrences/${at}`
    const record = owner.request<{id: string}>('PATCH', occurrence, {title: 'Полив и тайна'})
    return {...shared, id, occurrence, record}
  }

  test('can’t be seen by others once it was moved out of the workspace', () => {
    const {owner, member, id, occurrence, record} = startSeries()
    owner.request('PATCH', `/tasks/${record.id}`, {workspaceId: null})
    const seen = JSON.stringify(member.request('GET', '/tasks/series/occurrences'))
    expect(seen).not.toContain('тайна')
    expect(member.call('PATCH', occurrence, {title: 'x'}).status).toBe(404)
    member.request('DELETE', `/tasks/series/${id}`)
    expect(owner.request('GET', `/tasks/${record.id}`)).toMatchObject({title: 'Полив и тайна'})
  })

  test('follows its series into another workspace and out of it, with its subtasks', () => {
    const {owner, member, workspaceId, id, record} = startSeries()
    const subtask = {title: 'Лейка', parentId: record.id, workspaceId, updatedAt: null}
    owner.request('PUT', '/tasks/t1', subtask)
    owner.request('PATCH', `/tasks/series/${id}`, {workspaceId: null})
    expect(owner.request('GET', `/tasks/${record.id}`)).toMatchObject({workspaceId: null})
    expect(member.call('GET', `/tasks/${record.id}`).status).toBe(404)
    expect(member.call('GET', '/tasks/t1').status).toBe(404)
    owner.request('PATCH', `/tasks/series/${id}`, {workspaceId})
    expect(member.request('GET', `/tasks/${record.id}`)).toMatchObject({workspaceId})
  })
})

test.each([
  ['/tasks/t1', {title: 'Плитка', updatedAt: null}],
  ['/notes/n1', {title: 'Замеры', text: '2 × 3', updatedAt: null}],
])('a viewer can’t restore %s', (path, body) => {
  const {owner, member, workspaceId} = startShared()
  owner.request('PUT', path, {...body, workspaceId})
  owner.request('DELETE', path)
  const attempt = {...body, title: 'Моё', workspaceId: null}
  expect(member.call('PUT', path, attempt).status).toBe(403)
  expect(owner.call('GET', path).status).toBe(404)
})

test('a removed date of a phase stays removed', () => {
  const {owner, workspaceId} = startShared()
  const phases = [{id: 'p', title: 'Черновая', plannedEnd: null}]
  const changed = owner.request<Fields>('PATCH', `/workspaces/${workspaceId}`, {phases})
  expect(planOf(changed)).toEqual(phases)
})

test('a time without a zone is in the sender’s time zone', () => {
  const {owner} = startShared()
  const body = {title: 'Плитка', scheduledAt: '2026-03-12T09:00:00', updatedAt: null}
  const zone = {'x-timezone': 'Asia/Tokyo'}
  const reply = owner.call('PUT', '/tasks/t1', body, zone).body as Fields
  expect(reply.scheduledAt).toBe('2026-03-12T00:00:00.000Z')
})

test('a page after the last one is empty', () => {
  const {owner} = startShared()
  expect(owner.request('GET', '/notifications?page=1e300')).toMatchObject({notifications: []})
})

test('refusals have error codes, which tell them from a proxy’s error page', () => {
  const {owner, member, workspaceId} = startShared()
  const task = {title: 'Плитка', workspaceId, updatedAt: null}
  owner.request('PUT', '/tasks/t1', task)
  const refusals = [
    member.call('PATCH', '/tasks/t1', {title: 'x'}),
    member.call('GET', '/tasks/t2'),
    member.call('PUT', '/tasks/t3', {...task, workspaceId: 'gone'}),
    member.call('GET', '/nothing/here'),
  ]
  expect(refusals.map(({status, body}) => [status, body])).toEqual([
    [403, {message: 'В этом проекте у вас только просмотр', code: 'VIEW_ONLY'}],
    [404, {message: expect.any(String), code: 'NOT_FOUND'}],
    [404, {message: expect.any(String), code: 'PROJECT_NOT_FOUND'}],
    [404, {message: expect.any(String), code: 'NO_SUCH_ADDRESS'}],
  ])

  owner.control.intercept({path: '/tasks/t1', status: 502, page: '<html>Bad Gateway</html>'})
  expect(owner.call('GET', '/tasks/t1')).toMatchObject({
    status: 502,
    body: '<html>Bad Gateway</html>',
  })
  owner.control.setRole({account: member.email, workspaceId, role: 'editor'})
  expect(member.call('PATCH', '/tasks/t1', {title: 'x'}).status).toBe(200)
})

test('after a restart the app gets the day plan, which isn’t stored on the device', () => {
  const {owner} = startShared()
  const join = (payload: unknown) => {
    const heard: Fields[] = []
    const {emit} = owner.service.connect(owner, (_event, content) => heard.push(content as Fields))
    emit('app:join', payload)
    return heard[0]!
  }
  owner.request('POST', '/ai-plan', {date: '2026-03-10', headline: 'Спокойный день'})
  const {cursor} = join({})
  expect(join({cursor})).toMatchObject({changes: [], todayPlan: {headline: 'Спокойный день'}})
})

test('a member’s access to a note can’t be changed in the note’s sharing', () => {
  const {owner, member, workspaceId} = startShared()
  owner.request('PUT', '/notes/n1', {title: 'Замеры', text: '2 × 3', updatedAt: null, workspaceId})
  const path = `/note-sharing/access/n1/collaborators/${member.userId}`
  expect(owner.call('PATCH', path, {role: 'editor'}).status).toBe(409)
  expect(owner.call('DELETE', path).status).toBe(409)
  expect(member.call('GET', '/notes/n1').status).toBe(200)
})

test('members are told who can edit a note as soon as it is shared', () => {
  const {owner, member, workspaceId} = startShared('editor')
  const paragraph = {type: 'paragraph', content: [{type: 'text', text: '2 × 3'}]}
  const note = {
    title: 'Замеры',
    text: '2 × 3',
    content: {type: 'doc' as const, content: [paragraph]},
  }
  owner.request('PUT', '/notes/n1', {...note, updatedAt: null, workspaceId})

  const roles: string[][] = []
  owner.service.connect(owner, (_event, payload) => {
    const {changes = [payload]} = payload as {changes?: unknown[]}
    for (const change of changes as {entityId?: string; payload: Fields}[]) {
      if (change.entityId !== 'n1') continue
      roles.push((change.payload.collaborators as {role: string}[]).map(({role}) => role))
    }
  })
  const update = toBase64(createSeedUpdate(note))
  owner.service.connect(member, () => {}).emit('note:seed', {noteId: 'n1', update})
  const path = `/workspace-sharing/access/${workspaceId}/members/${member.userId}`
  owner.request('PATCH', path, {role: 'viewer'})
  owner.request('DELETE', path)
  expect(roles).toEqual([['owner', 'editor'], ['owner', 'viewer'], ['owner']])
})

test('a removed member can’t return by the old link, only by a new one', () => {
  let now = Date.parse('2026-03-10T08:00:00.000Z')
  const owner = createTestService({now: () => (now += 1000)})
  const member = owner.signIn('member@example.com')
  const {id} = owner.request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
  const access = `/workspace-sharing/access/${id}`
  const invite = () =>
    owner.request<{inviteUrl: string}>('POST', `${access}/invites`, {role: 'editor'}).inviteUrl
  const accept = (who: typeof member, url: string) =>
    who.call('POST', `/workspace-sharing/invites/${url.split('/').at(-1)}/accept`).status
  const link = invite()
  expect(accept(member, link)).toBe(200)
  owner.request('DELETE', `${access}/members/${member.userId}`)
  expect(accept(member, link)).toBe(410)
  expect(accept(owner.signIn('friend@example.com'), link)).toBe(200)
  expect(accept(member, invite())).toBe(200)
})
