import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import {textToContent} from '../model/noteContent'
import type {Note} from '../types'

async function startWithNote() {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {id} = await device.data.createNote({text: 'Boat\nWith two sails'})
  await flushPromises()
  expect(device.outbox).toEqual([])
  world.control.forgetRequests()
  const inCloud = () => world.request<Note>('GET', `/notes/${id}`)
  const here = () => device.data.notes.find(note => note.id === id)!
  return {world, device, id, inCloud, here, undo: device.store.modules.undo}
}

test('a note without a title gets its first line, and text and document are sent together', async () => {
  const {world, device, id, inCloud, here} = await startWithNote()
  expect(inCloud()).toMatchObject({title: 'Boat', text: 'Boat\nWith two sails'})
  device.setOnline(false)
  await device.data.updateNote({id, text: 'Ship'})
  await flushPromises()
  await device.data.updateNote({id, text: 'Ship ahoy'})
  await device.data.updateNote({id, pinned: true})
  expect(here()).toMatchObject({text: 'Ship ahoy', pinned: true, sync: {status: 'local'}})
  device.setOnline(true)
  await world.clock.advance(15_000)
  // The first request may have arrived, so it isn't modified. All later edits are sent as one.
  expect(world.control.requests({method: 'PUT'})).toHaveLength(2)
  expect(inCloud()).toMatchObject({
    title: 'Boat',
    text: 'Ship ahoy',
    content: textToContent('Ship ahoy'),
    pinned: true,
  })
})

test('an update without changes is ignored', async () => {
  const {device, id, here} = await startWithNote()
  const note = here()
  const {text, content} = note
  expect(await device.data.updateNote({id, text, content, updatedAt: 'later'})).toBe(note)
  expect(device.outbox).toEqual([])
})

test('an edit based on an older version causes a conflict instead of overwriting the remote text', async () => {
  const {world, device, id, inCloud, here} = await startWithNote()
  const began = here().serverUpdatedAt!
  await world.clock.advance(1000)
  const tablet = world.addDevice(undefined, 2)
  await tablet.start()
  await tablet.data.updateNote({id, text: 'Written on the tablet'})
  await world.clock.advance(15_000)
  expect(here().text).toBe('Written on the tablet')

  await device.data.updateNote({id, text: 'Typed on the phone', serverUpdatedAt: began})
  await world.clock.advance(15_000)
  expect(inCloud().text).toBe('Written on the tablet')
  expect(here()).toMatchObject({text: 'Typed on the phone', sync: {status: 'conflict'}})

  // Further edits keep the conflict, so the user is still asked.
  await device.data.updateNote({id, text: 'Typed on the phone and on'})
  await world.clock.advance(15_000)
  expect(here().sync?.status).toBe('conflict')
})

test('a note can be removed from its workspace', async () => {
  const {world, device, id, inCloud} = await startWithNote()
  const workspace = await device.data.createWorkspace({name: 'Sailing'})
  await device.data.updateNote({id, workspaceId: workspace.id})
  await world.clock.advance(30_000)
  expect(inCloud().workspaceId).toBe(device.data.workspaces[0]!.id)
  await device.data.updateNote({id, workspaceId: null})
  await world.clock.advance(15_000)
  expect(inCloud().workspaceId).toBeNull()
})

describe('a deleted note', () => {
  test('with a queued change stays hidden while another note is confirmed', async () => {
    const {world, device, id, here, undo} = await startWithNote()
    const other = await device.data.createNote({title: 'Ship'})
    await world.clock.advance(15_000)
    world.control.intercept({method: 'PUT', path: '/notes/*', delayMs: 1000})
    await device.data.updateNote({id: other.id, pinned: true})
    await flushPromises()
    await device.data.updateNote({id, title: 'Raft'})
    await device.data.deleteNote(id)
    await world.clock.advance(1000)
    expect(here()).toBeUndefined()
    undo.undoPendingDelete()
    expect(here()).toMatchObject({title: 'Raft', text: 'Boat\nWith two sails'})
  })

  test('is restored by an undo, or deleted on the service afterwards', async () => {
    const {world, device, id, inCloud, here, undo} = await startWithNote()
    await device.data.deleteNote(id)
    expect(device.data.notes).toEqual([])
    undo.undoPendingDelete()
    expect(here()).toMatchObject({text: 'Boat\nWith two sails', sync: {status: 'synced'}})
    await device.data.deleteNote(id)
    await world.clock.advance(5000)
    expect(inCloud).toThrow('404')
  })

  test('is restored with its last edit if the app ends before the delete is committed', async () => {
    const {world, device, id, here} = await startWithNote()
    await world.clock.advance(1000)
    device.setOnline(false)
    await device.data.updateNote({id, text: 'Ship'})
    await device.data.deleteNote(id)
    await flushPromises()
    device.kill()
    await device.start()
    expect(here()).toMatchObject({title: 'Boat', text: 'Ship'})
  })

  test('that was being saved causes no conflict after an undo', async () => {
    const {world, device, id, inCloud, undo} = await startWithNote()
    await world.clock.advance(1000)
    world.control.intercept({method: 'PUT', path: '/notes/*', delayMs: 1000})
    await device.data.updateNote({id, text: 'Ship'})
    await flushPromises()
    await device.data.deleteNote(id)
    await world.clock.advance(1000)
    undo.undoPendingDelete()
    await device.data.updateNote({id, text: 'Ship ahoy'})
    await world.clock.advance(15_000)
    const [first, second] = world.control.requests({method: 'PUT'})
    expect(second!.body).not.toMatchObject({updatedAt: (first!.body as Note).updatedAt})
    expect(inCloud().text).toBe('Ship ahoy')
    expect(device.outbox).toEqual([])
  })

  test("returns with another device's text that the response to its last change contained", async () => {
    const {world, device, id, here, undo} = await startWithNote()
    const replaces = {text: 'Ship', content: textToContent('Ship')}
    world.control.intercept({method: 'PUT', path: '/notes/*', delayMs: 1000, replaces})
    await device.data.updateNote({id, pinned: true})
    await flushPromises()
    await device.data.deleteNote(id)
    await world.clock.advance(1000)
    undo.undoPendingDelete()
    await flushPromises()
    expect(here()).toMatchObject({text: 'Ship', pinned: true})
  })

  test('is restored with the changes that its editor saved while closing', async () => {
    const {world, device, id, inCloud, here, undo} = await startWithNote()
    await device.data.deleteNote(id)
    await device.data.updateNote({id, text: 'Ship'})
    undo.undoPendingDelete()
    expect(here().text).toBe('Ship')
    await world.clock.advance(15_000)
    expect(inCloud().text).toBe('Ship')
  })
})

test("a message from the service doesn't overwrite queued changes", async () => {
  const {device, id, inCloud, here} = await startWithNote()
  device.setOnline(false)
  await device.data.updateNote({id, text: 'Ship'})
  device.data.upsertNote({...inCloud(), pinned: true})
  expect(here()).toMatchObject({text: 'Ship', pinned: true})
  device.data.upsertNote({id: 'other', title: 'Call', text: '', content: textToContent('')})
  expect(device.data.notes.find(note => note.id === 'other')).toMatchObject({
    serverUpdatedAt: null,
    sync: {status: 'synced'},
  })
})

test("a viewer can't change notes", async () => {
  const {device, id} = await startWithNote()
  const {core} = device.store
  const members = [{userId: core.userId!, role: 'viewer' as const}]
  core.update(({notes}) => ({
    workspaces: [{id: 'w', name: 'Boat', members}],
    notes: notes.map(note => ({...note, workspaceId: 'w'})),
  }))
  const {viewOnly} = dataCopy.auth
  await expect(device.data.createNote({workspaceId: 'w'})).rejects.toThrow(viewOnly)
  await expect(device.data.updateNote({id, workspaceId: null})).rejects.toThrow(viewOnly)
  await expect(device.data.deleteNote(id)).rejects.toThrow(viewOnly)
  expect(device.outbox).toEqual([])
})
