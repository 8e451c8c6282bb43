/*
 * Runs the workspace operations on a simulated device against a simulated service, with a virtual
 * clock that each test moves by hand. Most cases create or edit on the device, let requests be
 * delayed, refused or lost, and then compare the device's list with the service's. An empty outbox
 * at the end shows that no change is left to send. The last cases cover workspaces made from text
 * and the error messages for them.
 */
import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import type {Task, Workspace} from '../types'
import {getWorkspaceCreateErrorMessage} from './workspaces'

/**
 * `onService` asks the service anew on each call, so a test can compare the state there before and
 * after the clock moves.
 */
async function startDevice() {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const onService = () => world.request<Workspace[]>('GET', '/workspaces')
  return {world, device, onService, core: device.store.core}
}
const names = (workspaces: readonly Workspace[]) => workspaces.map(({name}) => name)

test("a new workspace is first in the list and gets the service's ID", async () => {
  const {world, device, onService} = await startDevice()
  await device.data.createWorkspace({name: 'Boat'})
  await world.clock.advance(1000)
  device.setOnline(false)
  // A name of one space is empty after trimming, and an empty icon counts as missing, so both take
  // their defaults.
  const {id} = await device.data.createWorkspace({name: ' ', icon: ''})
  expect(device.outbox.at(-1)!.payload).toEqual({
    name: dataCopy.defaults.newWorkspace,
    goal: '',
    type: 'Personal',
    icon: 'Folder',
    visibility: 'Private',
    color: '#3565d8',
    bgColor: '#e7eefc',
    borderColor: '#bfd0ff',
    phases: [],
  })
  expect(device.data.workspaces[0]!.id).toBe(id)
  device.setOnline(true)
  await world.clock.advance(15_000)
  // Still uses the ID returned offline, although the create has been sent by now. The PATCH must
  // nevertheless go to the service's ID, as the last assertion checks.
  await device.data.updateWorkspace({id, name: 'Ship', autoMode: true})
  await world.clock.advance(15_000)
  expect(onService()).toMatchObject([{name: 'Ship', autoMode: true}, {name: 'Boat'}])
  expect(world.control.requests({method: 'PATCH'})).toMatchObject([
    {path: `/workspaces/${onService()[0]!.id}`, body: {name: 'Ship', autoMode: true}},
  ])
})

test('a workspace whose create is refused stays first after a fetch', async () => {
  const {world, device} = await startDevice()
  await device.data.createWorkspace({name: 'Boat'})
  await world.clock.advance(1000)
  // Keeps the create of 'Ship' from succeeding, so the refresh below fetches a list without it.
  // The device must keep its own record, and keep it first.
  world.control.intercept({method: 'POST', path: '/workspaces', status: 503, times: 9})
  await device.data.createWorkspace({name: 'Ship'})
  void device.data.refreshAll()
  await world.clock.advance(1000)
  expect(names(device.data.workspaces)).toEqual(['Ship', 'Boat'])
})

test('a deleted workspace is restored at its position, or deleted after the undo period', async () => {
  const {world, device, onService} = await startDevice()
  for (const name of ['Boat', 'Ship', 'Canoe']) await device.data.createWorkspace({name})
  await world.clock.advance(30_000)
  const before = names(device.data.workspaces)
  // New workspaces go first, so the order is Canoe, Ship, Boat and this is 'Ship'. A record from
  // the middle shows whether the restore finds the old position.
  const {id} = device.data.workspaces[1]!
  await device.data.deleteWorkspace(id)
  expect(device.data.workspaces).toHaveLength(2)
  device.store.modules.undo.undoPendingDelete()
  expect(names(device.data.workspaces)).toEqual(before)
  await device.data.deleteWorkspace(id)
  // Exactly the undo period, after which the timer commits the delete.
  await world.clock.advance(5000)
  expect(onService()).toHaveLength(2)
  expect(device.outbox).toEqual([])
})

test('a workspace deleted while its create was in flight is restored with its new ID', async () => {
  const {world, device, onService} = await startDevice()
  world.control.intercept({method: 'POST', path: '/workspaces', delayMs: 1000})
  const {id} = await device.data.createWorkspace({name: 'Boat'})
  await device.data.deleteWorkspace(id)
  // Long enough for the delayed create to be answered after 1 second, but shorter than the undo
  // period of 5 seconds, so the delete can still be undone. By then the record kept for the
  // restore needs the service's ID.
  await world.clock.advance(2000)
  device.store.modules.undo.undoPendingDelete()
  expect(device.data.workspaces).toMatchObject([{id: onService()[0]!.id, name: 'Boat'}])
})

test('a screen of a workspace that was never sent can still save', async () => {
  const {world, device, onService} = await startDevice()
  // The create of 'Boat' takes 8 seconds, longer than the undo period. 'Ship' is therefore deleted
  // for good at 5 seconds, while its own create is still waiting.
  world.control.intercept({method: 'POST', path: '/workspaces', delayMs: 8000})
  await device.data.createWorkspace({name: 'Boat'})
  // Lets the create of 'Boat' start before 'Ship' is added, so that 'Ship' has to wait behind it.
  await flushPromises()
  const {id} = await device.data.createWorkspace({name: 'Ship'})
  await device.data.deleteWorkspace(id)
  await world.clock.advance(5000)
  // An open screen still holds the local ID of the deleted workspace. The task must be saved
  // without a workspace, and the update must not leave a change in the outbox that could never be
  // sent.
  await device.data.createTask({title: 'Sails', workspaceId: id})
  await device.data.updateWorkspace({id, name: 'Canoe'})
  await world.clock.advance(30_000)
  expect(names(onService())).toEqual(['Boat'])
  expect(world.request<Task[]>('GET', '/tasks')).toMatchObject([
    {title: 'Sails', workspaceId: null},
  ])
  expect(device.outbox).toEqual([])
})

test("phases edited offline don't revert remote edits", async () => {
  const {world, device, onService} = await startDevice()
  const phase = (id: string, fields: object = {}) => ({id, title: id, result: 'Dry', ...fields})
  const {id} = world.request<Workspace>('POST', '/workspaces', {
    name: 'Boat',
    phases: ['hull', 'mast', 'sails'].map(name => phase(name)),
  })
  await world.clock.advance(1000)
  device.setOnline(false)
  // Drops `result` as well as changing the title, so the merge has to carry over a removed field
  // and not just a changed one.
  const {result: _result, ...mast} = phase('mast', {title: 'Tall mast'})
  await device.data.updateWorkspace({id, phases: [phase('hull'), mast, phase('sails')]})
  // The remote edit touches other things than the device does: the title of the hull, the planned
  // end of the mast and a new phase. All of them have to survive the merge.
  const others = [
    phase('hull', {title: 'Steel hull'}),
    phase('mast', {plannedEnd: '2025-04-01'}),
    phase('sails'),
    phase('paint'),
  ]
  world.request('PATCH', `/workspaces/${id}`, {phases: others})

  // The service applies the PATCH, but the device doesn't learn of it and has to deal with the
  // same edit again.
  world.control.intercept({method: 'PATCH', path: '/workspaces/*', loses: 'reply'})
  device.setOnline(true)
  await world.clock.advance(15_000)
  const changed = [others[0], {...mast, plannedEnd: '2025-04-01'}, others[2], others[3]]
  /** Removes the fields that the service adds to phases. */
  const planOf = ({phases = []}: Workspace) => phases.map(each => ({...each, asRead: undefined}))
  // `toEqual` ignores undefined properties, so setting `asRead` to undefined is enough to leave it
  // out of the comparison.
  expect(planOf(onService()[0]!)).toEqual(changed)
  // Puts the remote plan back. Nothing left over from the device's edit may change it during the
  // next 30 seconds.
  world.request('PATCH', `/workspaces/${id}`, {phases: others})
  await world.clock.advance(30_000)
  expect(planOf(onService()[0]!)).toEqual(others)
  expect(planOf(device.data.workspaces[0]!)).toEqual(others)
  expect(device.outbox).toEqual([])
})

test('a retry merges the phases into the current ones', async () => {
  const {world, device, onService} = await startDevice()
  const [hull, mast] = ['hull', 'mast'].map(id => ({id, title: id}))
  const {id} = world.request<Workspace>('POST', '/workspaces', {name: 'Boat', phases: [hull, mast]})
  await world.clock.advance(1000)
  // The first PATCH never takes effect, and its 2 second delay leaves room for the remote edit at
  // 1 second. Repeating the phases as they were at the first attempt would turn 'Steel hull' back
  // into 'hull'.
  world.control.intercept({method: 'PATCH', path: '/workspaces/*', loses: 'request', delayMs: 2000})
  await device.data.updateWorkspace({id, phases: [hull!, {...mast!, title: 'Tall mast'}]})
  await world.clock.advance(1000)
  world.request('PATCH', `/workspaces/${id}`, {phases: [{...hull, title: 'Steel hull'}, mast]})
  await world.clock.advance(30_000)
  expect(onService()[0]!.phases).toMatchObject([{title: 'Steel hull'}, {title: 'Tall mast'}])
})

test("a viewer can't change a workspace", async () => {
  const {device, core} = await startDevice()
  // Puts the membership straight into the store, so the refusal depends on the local role alone.
  const members = [{userId: core.userId!, role: 'viewer' as const}]
  core.update({workspaces: [{id: 'w', name: 'Boat', members}]})
  const {viewOnly} = dataCopy.auth
  await expect(device.data.updateWorkspace({id: 'w', name: 'Ship'})).rejects.toThrow(viewOnly)
  await expect(device.data.deleteWorkspace('w')).rejects.toThrow(viewOnly)
  expect(names(device.data.workspaces)).toEqual(['Boat'])
})

test('a workspace created from text is stored with its contents', async () => {
  const {world, device, core} = await startDevice()
  // Without consent to AI the operation fails before it sends the text.
  await expect(device.data.createWorkspaceFromText('A boat')).rejects.toThrow(
    dataCopy.aiConsentRequired,
  )
  core.setSession({...core.session(), requestAiConsent: async () => true})
  const reply = (path: string, body: unknown, delayMs?: number) =>
    world.control.intercept({method: 'POST', path, status: 200, body, delayMs})
  // The empty `message` is skipped, so the user sees `reason`.
  reply('/ai/workspaces/create', {status: 'blocked', message: '', reason: 'No boats'})
  await expect(device.data.createWorkspaceFromText('A boat')).rejects.toThrow('No boats')

  const inProject = {workspaceId: 'w'}
  const draft = {status: 'ready_for_preview', workspaceDraft: {name: 'Boat'}}
  // The AI may take longer than other requests.
  reply('/ai/workspaces/create', draft, 90_000)
  reply('/ai/workspaces/create/confirm', {
    workspace: {id: 'w', name: 'Boat'},
    initialTasks: [{id: 't', title: 'Sails', ...inProject}],
    notes: [{id: 'n', title: 'Crew', text: '', ...inProject}],
  })
  // Not awaited yet, because the reply arrives only when the clock is advanced by 90 seconds.
  const creating = device.data.createWorkspaceFromText('A boat')
  await world.clock.advance(90_000)
  expect(await creating).toEqual({id: 'w', name: 'Boat'})
  const {workspaces, tasks, notes} = device.data
  expect([names(workspaces), tasks[0]!.id, notes[0]!.id]).toEqual([['Boat'], 't', 'n'])
  // These records came from the service, so storing them must not queue creates for them.
  expect(device.outbox).toEqual([])
  expect(world.control.requests({path: '/ai/workspaces/create/confirm'})).toMatchObject([
    {
      body: {workspaceDraft: {name: 'Boat'}},
      headers: {'idempotency-key': expect.stringMatching(/^workspace-confirm-/)},
    },
  ])
})

test("a workspace created from text isn't created twice when the reply is lost", async () => {
  const {world, device, core} = await startDevice()
  core.setSession({...core.session(), requestAiConsent: async () => true})
  const [create, confirm] = ['/ai/workspaces/create', '/ai/workspaces/create/confirm'] as const
  const draft = {status: 'ready_for_preview', workspaceDraft: {name: 'Boat'}}
  world.control.intercept({path: create, status: 200, body: draft})
  // The service may have created the workspace although the reply is lost. The user gets an error,
  // and the single request below shows that the confirmation isn't repeated.
  world.control.intercept({path: confirm, loses: 'reply'})
  await expect(device.data.createWorkspaceFromText('A boat')).rejects.toThrow(
    dataCopy.socket.noConnection,
  )
  expect(world.control.requests({path: confirm})).toHaveLength(1)
})

// Text from the service takes precedence over the app's own copy, and a missing reply gets the
// general failure message.
test.each([
  [{status: 'not_workspace_request', redirectMessage: 'Ask the chat'}, 'Ask the chat'],
  [{status: 'not_workspace_request'}, dataCopy.workspaceCreate.notWorkspaceRequest],
  [{status: 'unavailable', error: 'Busy'}, 'Busy'],
  [{status: 'needs_clarification'}, dataCopy.workspaceCreate.needsClarification],
  [undefined, dataCopy.workspaceCreate.failed],
])('the error message for %j', (reply, message) => {
  expect(getWorkspaceCreateErrorMessage(reply)).toBe(message)
})
