import {createTestService, type TestDevice} from '../testing'

type Fields = Record<string, unknown>

/** Starts a workspace with a second member. */
function startShared(role: 'editor' | 'viewer' = 'viewer') {
  let now = Date.parse('2026-03-10T08:00:00.000Z')
  const anna = createTestService({now: () => now})
  const {id} = anna.request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
  const invite = (base: string, record: string, body: object = {role: 'editor'}) =>
    anna
      .request<{inviteUrl: string}>('POST', `/${base}/access/${record}/invites`, body)
      .inviteUrl.split('/')
      .at(-1)!
  const accept = (who: TestDevice, base: string, token: string) =>
    who.call('POST', `/${base}/invites/${token}/accept`).status
  const boris = anna.signIn('boris@example.com')
  accept(boris, 'workspace-sharing', invite('workspace-sharing', id, {role}))
  const setRole = (to: 'editor' | 'viewer') =>
    anna.request('PATCH', `/workspace-sharing/access/${id}/members/${boris.userId}`, {role: to})
  const remove = () =>
    anna.request('DELETE', `/workspace-sharing/access/${id}/members/${boris.userId}`)
  const passTime = (ms: number) => {
    now += ms
    anna.service.tick()
  }
  return {anna, boris, workspaceId: id, invite, accept, setRole, remove, passTime}
}

const note = {title: 'Замеры', text: '2 × 3', updatedAt: null}

test('a note’s invitation gives no access to workspaces, and record IDs are unique across kinds', () => {
  const {anna, boris, workspaceId, invite, accept} = startShared()
  anna.request('PUT', '/tasks/t1', {title: 'Плитка', workspaceId, updatedAt: null})
  expect(boris.call('PUT', `/notes/${workspaceId}`, note).status).toBe(400)
  expect(boris.call('PUT', '/notes/t1', note).status).toBe(400)
  anna.request('PUT', '/notes/n1', note)
  const token = invite('note-sharing', 'n1')
  const stranger = anna.signIn('stranger@example.com')
  expect(accept(stranger, 'workspace-sharing', token)).toBe(404)
  expect(accept(stranger, 'note-sharing', token)).toBe(200)
})

test.each(['viewer', 'editor'])('a guest (%s) can’t restore a deleted note', role => {
  const {anna, invite, accept} = startShared()
  anna.request('PUT', '/notes/n1', note)
  const guest = anna.signIn('guest@example.com')
  accept(guest, 'note-sharing', invite('note-sharing', 'n1', {role}))
  anna.request('DELETE', '/notes/n1')
  expect(guest.call('PUT', '/notes/n1', {...note, title: 'Моё'}).status).toBe(403)
  expect(guest.call('POST', '/notes/n1/restore').status).toBe(404)
  expect(anna.call('GET', '/notes/n1').status).toBe(404)
})

test('viewers of a workspace can’t edit their own notes in it', () => {
  const {anna, boris, workspaceId, setRole} = startShared('editor')
  boris.request('PUT', '/notes/n1', {...note, workspaceId})
  setRole('viewer')
  const {emit} = anna.service.connect(boris, () => {})
  expect([
    boris.call('PUT', '/notes/n1', {...note, title: 'Новое'}).status,
    boris.call('DELETE', '/notes/n1').status,
    boris.call('POST', '/note-sharing/access/n1/invites', {role: 'editor'}).status,
    emit('note:seed', {noteId: 'n1', update: ''}),
    emit('note:join', {noteId: 'n1'}),
    boris.request('GET', '/note-sharing/access/n1').role,
  ]).toEqual([403, 403, 403, {error: 403}, expect.objectContaining({canEdit: false}), 'viewer'])
  setRole('editor')
  expect(boris.call('PUT', '/notes/n1', {...note, title: 'Новое'}).status).toBe(200)
})

test('a removed member gets no more notifications, and their agents stop', () => {
  const {anna, boris, workspaceId, remove, passTime} = startShared('editor')
  const reminders = [{kind: 'absolute', remindAt: '2026-03-10T08:02:00.000Z'}]
  const task = {workspaceId, description: 'Белая', updatedAt: null}
  boris.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const agent = boris.request('POST', '/ai-agents', {name: 'Аналитик', instructions: ''})
  for (const id of ['t1', 't2', 't3'])
    boris.request('PUT', `/tasks/${id}`, {...task, title: 'Плитка', reminders})
  boris.request('PATCH', '/tasks/t1', {assigneeType: 'AGENT', assigneeId: agent.id})
  boris.request('POST', '/tasks/t2/help-execute', {})
  anna.request('PATCH', '/tasks/t3', {assigneeId: boris.userId})
  remove()
  for (const id of ['t1', 't2', 't3']) anna.request('PATCH', `/tasks/${id}`, {title: 'Тайна'})
  for (let minute = 0; minute < 3; minute += 1) passTime(60_000)
  expect(JSON.stringify(boris.request('GET', '/notifications'))).not.toContain('Тайна')
  expect(anna.request('GET', '/tasks/t1')).toMatchObject({
    agentRun: {status: 'CANCELLED'},
    currentTaskRunId: null,
  })
  expect(anna.request('GET', '/tasks/t2')).toMatchObject({helpRun: {status: 'cancelled'}})
  expect(anna.request<unknown[]>('GET', '/notes')).toEqual([])
})

test('a guest who is invited again is told that the access has changed', () => {
  const {anna, invite, accept} = startShared()
  anna.request('PUT', '/notes/n1', note)
  const guest = anna.signIn('guest@example.com')
  const heard: string[] = []
  anna.service.connect(guest, event => heard.push(event))
  accept(guest, 'note-sharing', invite('note-sharing', 'n1'))
  expect(heard).toContain('note:access-changed')
})

test('nobody loses a record because somebody else moves it out of the workspace', () => {
  const {anna, boris, workspaceId, remove} = startShared('editor')
  const task = {title: 'Плитка', workspaceId, updatedAt: null}
  anna.request('PUT', '/tasks/t1', task)
  boris.request('PUT', '/tasks/t2', task)
  const {id: own} = boris.request<{id: string}>('POST', '/workspaces', {name: 'Дача'})
  for (const target of [own, null])
    expect(boris.call('PATCH', '/tasks/t1', {workspaceId: target}).status).toBe(403)
  expect(boris.call('PATCH', '/tasks/t2', {workspaceId: own}).status).toBe(200)
  boris.request('PATCH', '/tasks/t2', {workspaceId})
  remove()
  expect(anna.call('PATCH', '/tasks/t2', {workspaceId: null}).status).toBe(200)
  expect(anna.call('GET', '/tasks/t2').status).toBe(200)
  expect(boris.call('GET', '/tasks/t2').status).toBe(404)
})

test('moving or deleting a task takes no subtask away from somebody else', () => {
  const {anna, boris, workspaceId} = startShared('editor')
  const subtask = {title: 'Затирка', workspaceId, parentId: 't1', updatedAt: null}
  anna.request('PUT', '/tasks/t1', {title: 'Плитка', workspaceId, updatedAt: null})
  for (const id of ['moved', 'deleted', 'shared']) boris.request('PUT', `/tasks/${id}`, subtask)
  boris.request('PATCH', '/tasks/moved', {workspaceId: null})
  boris.request('DELETE', '/tasks/deleted')
  const move = (target: string | null) =>
    anna.call('PATCH', '/tasks/t1', {workspaceId: target}).status
  expect(move(null)).toBe(403)
  boris.request('DELETE', '/tasks/shared')
  expect([move(null), move(workspaceId)]).toEqual([200, 200])
  anna.request('DELETE', '/tasks/t1')
  expect(boris.request('GET', '/tasks/moved')).toMatchObject({workspaceId: null})
  expect(boris.request('GET', '/tasks/trash')).toHaveLength(3)
})

test('members can edit and delete an occurrence in their workspace, though its series is elsewhere', () => {
  const {anna, boris, workspaceId} = startShared('editor')
  const recurrence = {rrule: 'FREQ=DAILY', dtstart: '2026-03-10', timezone: 'Europe/Berlin'}
  const {id} = anna.request<{id: string}>('POST', '/tasks/series', {title: 'Замер', recurrence})
  const series = `/tasks/series/${id}`
  const path = `${series}/occurrences/2026-03-10T23:00:00.000Z`
  anna.request('PATCH', path, {workspaceId})
  expect(boris.call('PATCH', path, {title: 'Замер кухни'}).status).toBe(200)
  expect(boris.request('GET', '/tasks')).toMatchObject([{title: 'Замер кухни'}])
  boris.request('DELETE', series)
  expect(boris.request('GET', '/tasks')).toEqual([])
  expect(boris.call('PATCH', path, {title: 'Замер'}).status).toBe(404)
  expect(anna.call('PATCH', series, {title: 'Замер'}).status).toBe(200)
})

test('changing a series doesn’t touch an occurrence that was moved to where the user can’t see it', () => {
  const {anna, boris, workspaceId, remove} = startShared('editor')
  const rule = {rrule: 'FREQ=DAILY', dtstart: '2026-03-11', timezone: 'Europe/Berlin'}
  const body = {title: 'Замер', workspaceId, recurrence: rule}
  const {id} = boris.request<{id: string}>('POST', '/tasks/series', body)
  const series = `/tasks/series/${id}`
  const path = `${series}/occurrences/2026-03-11T23:00:00.000Z`
  const own = boris.request<{id: string}>('PATCH', path, {workspaceId: null})
  anna.request('PATCH', series, {title: 'Укладка', recurrence: {...rule, dtstart: '2026-03-13'}})
  remove()
  for (const target of [null, workspaceId]) anna.request('PATCH', series, {workspaceId: target})
  expect(anna.call('GET', `/tasks/${own.id}`).status).toBe(404)
  expect(boris.request('GET', `/tasks/${own.id}`)).toMatchObject({
    title: 'Замер',
    workspaceId: null,
  })
})

test('records restored before their workspace return to it, unless they were moved', () => {
  const {anna, workspaceId} = startShared()
  const other = anna.request<{id: string}>('POST', '/workspaces', {name: 'Дача'}).id
  const placeOf = (id: string) => anna.request<Fields>('GET', `/tasks/${id}`).workspaceId
  for (const id of ['t1', 't2'])
    anna.request('PUT', `/tasks/${id}`, {title: 'Плитка', workspaceId, updatedAt: null})
  anna.request('PUT', '/tasks/t1a', {title: 'Цвет', workspaceId, parentId: 't1', updatedAt: null})
  anna.request('DELETE', `/workspaces/${workspaceId}`)
  for (const id of ['t1', 't1a', 't2']) anna.request('POST', `/tasks/${id}/restore`)
  expect(['t1', 't1a', 't2'].map(placeOf)).toEqual([null, null, null])
  anna.request('PATCH', '/tasks/t2', {workspaceId: other})
  anna.request('POST', `/workspaces/${workspaceId}/restore`)
  expect(['t1', 't1a', 't2'].map(placeOf)).toEqual([workspaceId, workspaceId, other])
})

test.each([
  ['/account', 'DELETE_ACCOUNT'],
  ['/account/data', 'DELETE_DATA'],
])('guests of a note are told when DELETE %s deletes it', (path, confirmation) => {
  const {anna, boris, invite, accept} = startShared()
  anna.request('PUT', '/notes/n1', note)
  accept(boris, 'note-sharing', invite('note-sharing', 'n1'))
  const heard: unknown[] = []
  anna.service.connect(boris, (_event, payload) => heard.push(payload))
  anna.request('DELETE', path, {confirmation})
  const change = expect.objectContaining({entityId: 'n1', eventType: 'note.deleted'})
  expect(heard).toContainEqual(expect.objectContaining({changes: [change]}))
})

test('deleting an account cancels its agents’ runs', () => {
  const {anna, boris, workspaceId, passTime} = startShared('editor')
  for (const person of [anna, boris])
    person.request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const agent = boris.request('POST', '/ai-agents', {name: 'Аналитик', instructions: ''})
  boris.request('POST', `/ai-agents/${String(agent.id)}/workspaces/${workspaceId}`)
  const assignment = {assigneeType: 'AGENT', assigneeId: agent.id}
  for (const [id, person] of Object.entries({t1: anna, t2: boris})) {
    person.request('PUT', `/tasks/${id}`, {title: 'Плитка', workspaceId, updatedAt: null})
    person.request('PATCH', `/tasks/${id}`, assignment)
  }
  passTime(60_000)
  expect(anna.request('GET', '/tasks/t2')).toMatchObject({agentRun: {status: 'NEEDS_INPUT'}})
  boris.request('DELETE', '/account', {confirmation: 'DELETE_ACCOUNT'})
  passTime(1000)
  expect(anna.request('GET', '/tasks/t1')).toMatchObject({
    agentRun: {status: 'FAILED'},
    currentTaskRunId: null,
  })
  expect(anna.request('GET', '/tasks/t2')).toMatchObject({agentRun: null, currentTaskRunId: null})
})
