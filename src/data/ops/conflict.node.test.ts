import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import {dataCopy} from '../copy'
import type {Note} from '../types'

const documentOf = (text: string): Note['content'] => ({
  type: 'doc',
  content: [{type: 'paragraph', content: [{type: 'text', text}]}],
})
const textChange = (text: string) => ({text, content: documentOf(text)})

/** Opens the conflict sheet for a note with the local text "Canoe" and the remote text "Ship". */
async function openConflict() {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  const {core} = device.store
  const note = world.request<Note>('PUT', '/notes/n', {title: 'Plan', ...textChange('Boat')})
  core.update({notes: [core.withSynced(note)]})
  await world.clock.advance(1000)
  world.request('PUT', '/notes/n', {title: 'Plan', ...textChange('Ship')}, {'x-fingerprint': 'b'})

  const change = (text: string) => {
    const payload = textChange(text)
    core.update(({notes}) => ({
      notes: notes.map(one => (one.id === 'n' ? {...one, ...payload} : one)),
    }))
    device.store.modules.outbox.enqueueChange('note', 'update', 'n', {
      payload,
      serverUpdatedAt: core.get().notes.find(({id}) => id === 'n')!.serverUpdatedAt,
    })
  }
  change('Canoe')
  await flushPromises()
  device.data.openSyncConflict('note', 'n')
  await flushPromises()
  expect(core.get().conflict).toMatchObject({remote: {text: 'Ship'}, loading: false, error: null})
  const inCloud = () => world.request<Note>('GET', '/notes/n').text
  const here = () => device.data.notes.find(({id}) => id === 'n')!
  return {world, device, core, change, inCloud, here, choose: device.store.modules.conflict}
}

test('the local version replaces the remote one, and later edits are sent after it', async () => {
  const {world, device, core, change, inCloud, here, choose} = await openConflict()
  world.control.intercept({method: 'PUT', path: '/notes/n', delayMs: 1000})
  const choosing = choose.keepLocalVersion()
  await flushPromises()
  change('Canoe and paddle')
  await world.clock.advance(1000)
  await choosing
  await world.clock.advance(15_000)
  const sent = world.control.requests({method: 'PUT', path: '/notes/n'})
  expect(sent.slice(-2)).toMatchObject([
    {body: {text: 'Canoe'}},
    {body: {text: 'Canoe and paddle'}},
  ])
  expect(inCloud()).toBe('Canoe and paddle')
  expect(device.outbox).toEqual([])
  expect(here().sync!.status).toBe('synced')
  expect(core.get().conflict).toBeNull()
})

test('a conflicting text survives a restart, even if the note is shared by then', async () => {
  const {device, core} = await openConflict()
  core.update(({notes}) => ({notes: notes.map(note => ({...note, isCollaboration: true}))}))
  await device.store.modules.cache.save()
  device.kill()
  await device.start()
  expect(device.outbox).toMatchObject([{conflict: true, payload: {text: 'Canoe'}}])
  expect(device.data.notes).toMatchObject([{text: 'Canoe', sync: {status: 'conflict'}}])
})

test('a newer remote version is shown before it can be overwritten', async () => {
  const {world, core, inCloud, choose} = await openConflict()
  await world.clock.advance(1000)
  world.request('PUT', '/notes/n', {title: 'Plan', ...textChange('Ferry')}, {'x-fingerprint': 'c'})
  await choose.keepLocalVersion()
  await flushPromises()
  expect(inCloud()).toBe('Ferry')
  expect(core.get()).toMatchObject({
    conflict: {remote: {text: 'Ferry'}},
    isResolvingConflict: false,
  })
})

test('the choice can be repeated after a failed request', async () => {
  const {device, core, choose} = await openConflict()
  device.setOnline(false)
  await choose.keepLocalVersion()
  expect(core.get().conflict).toMatchObject({remote: {text: 'Ship'}, error: expect.any(String)})
  expect(device.outbox).toMatchObject([{conflict: true}])
})

test('after a lost response the remote version is fetched again', async () => {
  const {world, core, choose} = await openConflict()
  world.control.intercept({method: 'PUT', path: '/notes/n', loses: 'reply'})
  await choose.keepLocalVersion()
  expect(core.get().conflict).toMatchObject({remote: {text: 'Canoe'}, error: expect.any(String)})
})

test('the remote version replaces the local one', async () => {
  const {device, core, here, choose} = await openConflict()
  choose.takeRemoteVersion()
  expect(here()).toMatchObject({text: 'Ship', sync: {status: 'synced'}})
  expect(device.outbox).toEqual([])
  expect(core.get().conflict).toBeNull()
})

test('the local version is saved as a separate note', async () => {
  const {world, device, core, here, choose} = await openConflict()
  await choose.saveLocalCopy()
  expect(here()).toMatchObject({text: 'Ship', sync: {status: 'synced'}})
  expect(core.get()).toMatchObject({conflict: null, isResolvingConflict: false})
  await world.clock.advance(15_000)
  expect(device.outbox).toEqual([])
  const inCloud = world.request<Note[]>('GET', '/notes').map(({title, text}) => [title, text])
  expect(Object.fromEntries(inCloud)).toEqual({
    Plan: 'Ship',
    [`Plan${dataCopy.defaults.noteCopySuffix}`]: 'Canoe',
  })
})
