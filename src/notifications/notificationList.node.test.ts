import {createStoreWorld} from '../../testing/dataStore'
import {createVirtualClock, flushPromises} from '../../testing/virtualClock'
import type {ApiFetch} from '@/auth/types'
import {createNotificationList} from './notificationList'
import type {NotificationRecord} from './types'

const createNotification = (id: string, fields: Partial<NotificationRecord> = {}) => ({
  id,
  type: 'reminder',
  title: id,
  message: '',
  timestamp: '2025-03-10T08:00:00.000Z',
  isRead: false,
  ...fields,
})

const createRunNotification = (
  id: string,
  second: number,
  fields: Partial<NotificationRecord> = {},
) =>
  createNotification(id, {
    timestamp: `2025-03-10T08:00:${String(second).padStart(2, '0')}.000Z`,
    data: {taskId: 'task', runId: 'run', status: 'COMPLETED'},
    ...fields,
  })

const failed = {taskId: 'task', runId: 'run', status: 'FAILED'}

// Tests against the local service

async function openWorld() {
  const world = createStoreWorld()
  const {control, email: account} = world
  async function openDevice(seed: number) {
    const device = world.addDevice(undefined, seed)
    await device.start()
    let isActive = true
    const requests: string[] = []
    const apiFetch: ApiFetch = (path, options) => {
      requests.push(path.split('?')[0]!)
      return device.facts.apiFetch(path, options)
    }
    const list = createNotificationList({
      apiFetch,
      subscribeRealtime: device.data.subscribeRealtime,
      socketUrl: '',
      appState: {get: () => (isActive ? 'active' : 'background'), subscribe: () => () => {}},
      clock: world.clock,
    })
    list.start()
    await flushPromises()
    return {
      ...device,
      ...list.operations,
      requests,
      see: list.get,
      unread: () =>
        list
          .get()
          .notifications.filter(({isRead}) => !isRead)
          .map(({title}) => title),
      moveToBackground: () => void (isActive = false),
    }
  }
  const notify = async (title: string, data?: Record<string, unknown>) => {
    await world.clock.advance(1000)
    control.notify({account, type: 'reminder', title, message: '', data})
    await flushPromises()
  }
  return {...world, account, notify, openDevice}
}

test('read marks are synced between devices, also after a time offline', async () => {
  const world = await openWorld()
  await world.notify('Milk')
  const [phone, tablet] = [await world.openDevice(1), await world.openDevice(2)]
  await world.notify('Bread')
  expect(phone.unread()).toEqual(['Bread', 'Milk'])
  expect(phone.see().realtimeArrival?.sequence).toBe(1)

  await phone.markAsRead(phone.see().notifications[0]!.id)
  expect([tablet.unread(), tablet.see().unreadCount]).toEqual([['Milk'], 1])

  tablet.setOnline(false)
  await flushPromises()
  await world.notify('Butter')
  await phone.markAllAsRead()
  expect(tablet.unread()).toEqual(['Milk'])
  tablet.setOnline(true)
  await world.clock.advance(60_000)
  expect([tablet.unread(), tablet.see().unreadCount]).toEqual([[], 0])
  expect(tablet.see().notifications).toHaveLength(3)
})

test('older pages are loaded once each, until the last one', async () => {
  const world = await openWorld()
  for (let count = 0; count < 45; count += 1) await world.notify(`News ${count}`)
  const phone = await world.openDevice(1)
  phone.requests.length = 0
  await Promise.all([phone.loadMore(), phone.loadMore()])
  expect([phone.see().notifications.length, phone.requests.length]).toEqual([40, 1])
  await phone.loadMore()
  await phone.loadMore()
  expect(phone.see()).toMatchObject({hasMore: false, notifications: {length: 45}})
  expect(phone.requests).toHaveLength(2)
})

test('a page without a list is requested again', async () => {
  const world = await openWorld()
  for (let count = 0; count < 25; count += 1) await world.notify(`News ${count}`)
  const phone = await world.openDevice(1)
  world.control.intercept({method: 'GET', path: '/notifications', status: 200, body: {}})
  await phone.loadMore()
  expect(phone.see()).toMatchObject({hasMore: true, notifications: {length: 20}})
  await phone.loadMore()
  expect(phone.see()).toMatchObject({hasMore: false, notifications: {length: 25}})
})

test('a notification sent between the first page and the first connection isn’t missed', async () => {
  const world = await openWorld()
  world.control.refuseHandshakes({times: 2})
  const phone = await world.openDevice(1)
  await world.notify('Milk')
  expect(phone.unread()).toEqual([])
  await world.clock.advance(10_000)
  expect(phone.unread()).toEqual(['Milk'])
})

test('the list isn’t reloaded while the socket keeps it up to date', async () => {
  const world = await openWorld()
  const phone = await world.openDevice(1)
  phone.requests.length = 0
  await world.clock.advance(60_000)
  await phone.ensureLoaded()
  expect(phone.requests).toEqual([])
  phone.setOnline(false)
  await flushPromises()
  await phone.ensureLoaded()
  expect(phone.see().hasError).toBe(true)
  phone.setOnline(true)
  await world.clock.advance(60_000)
  expect(phone.see().hasError).toBe(false)
})

test('notifications that arrive in the background are listed, but don’t open the popover', async () => {
  const world = await openWorld()
  const phone = await world.openDevice(1)
  phone.moveToBackground()
  await world.notify('Milk')
  expect(phone.see()).toMatchObject({unreadCount: 1, realtimeArrival: null})
})

test('marking a notification as read also marks its duplicate', async () => {
  const world = await openWorld()
  const run = {taskId: 'task', runId: 'run', status: 'COMPLETED'}
  await world.notify('Ready', run)
  const phone = await world.openDevice(1)
  await world.notify('Ready again', run)
  expect([phone.unread(), phone.see().unreadCount]).toEqual([['Ready again'], 1])

  await phone.markAsRead(phone.see().notifications[0]!.id)
  await phone.refresh()
  expect([phone.unread(), phone.see().unreadCount]).toEqual([[], 0])
  expect(world.request('GET', '/notifications')).toMatchObject({unreadCount: 0})
})

test('a failed read mark is rolled back, but a newer unread count from the service is kept', async () => {
  const world = await openWorld()
  await world.notify('Milk')
  const phone = await world.openDevice(1)
  const {id} = phone.see().notifications[0]!
  const path = `/notifications/read/${id}`
  world.control.intercept({method: 'POST', path, status: 500, delayMs: 1000})
  world.control.intercept({method: 'GET', path: '/notifications', status: 500, times: 9})
  const marking = phone.markAsRead(id)
  expect(phone.see().unreadCount).toBe(0)
  world.control.pushEvent({
    account: world.account,
    event: 'notifications:unread-count',
    payload: {unreadCount: 7},
  })
  await world.clock.advance(1000)
  await marking
  expect([phone.unread(), phone.see().unreadCount]).toEqual([['Milk'], 7])
})

test('read marks without a reply time out and can be sent again', async () => {
  const world = await openWorld()
  await world.notify('Milk')
  const phone = await world.openDevice(1)
  const readAll = {method: 'POST', path: '/notifications/read-all'}
  world.control.intercept({...readAll, loses: 'request', delayMs: 1e9})
  void phone.markAllAsRead()
  await world.clock.advance(60_000)
  expect(phone.unread()).toEqual(['Milk'])
  await phone.markAllAsRead()
  expect(world.request('GET', '/notifications')).toMatchObject({unreadCount: 0})
})

test('a failed load is retried automatically while the socket is connected', async () => {
  const world = await openWorld()
  await world.notify('Milk')
  world.control.intercept({method: 'GET', path: '/notifications', status: 503, times: 2})
  const phone = await world.openDevice(1)
  expect(phone.see()).toMatchObject({hasError: true, unreadCount: 0})
  await world.clock.advance(30_000)
  expect(phone.see()).toMatchObject({hasError: false, unreadCount: 1})
})

// Tests with replies that the local service doesn't send

function openList(reply: unknown) {
  const handlers = new Map<string, (payload?: unknown) => void>()
  const list = createNotificationList({
    apiFetch: async () => reply,
    subscribeRealtime: (event, handler) => {
      handlers.set(event, handler)
      return () => {}
    },
    socketUrl: '',
    appState: {get: () => 'active', subscribe: () => () => {}},
    clock: createVirtualClock(),
  })
  list.start()
  return {...list, push: (event: string, payload?: unknown) => handlers.get(event)!(payload)}
}

test.each([
  [
    '10 s apart, they are merged',
    [createRunNotification('one', 0), createRunNotification('two', 10)],
    ['two'],
    29,
  ],
  [
    '20 s apart, they are not',
    [createRunNotification('one', 0), createRunNotification('two', 20)],
    ['two', 'one'],
    30,
  ],
  [
    'one was read',
    [createRunNotification('one', 0, {isRead: true}), createRunNotification('two', 5)],
    ['two'],
    30,
  ],
  [
    'another status',
    [createRunNotification('one', 0), createRunNotification('two', 0, {data: failed})],
    ['one', 'two'],
    30,
  ],
])(
  'duplicate notifications about an agent’s run: %s',
  async (_case, notifications, ids, unread) => {
    const list = openList({notifications, unreadCount: 30, total: 50, page: 1})
    await flushPromises()
    expect(list.get().notifications.map(({id}) => id)).toEqual(ids)
    expect(list.get()).toMatchObject({unreadCount: unread, hasMore: true})
  },
)

test('missing fields are left empty, and a notification without an ID is ignored', async () => {
  const list = openList({notifications: [{id: 'bare'}, {title: 'No id'}, null], unreadCount: 1})
  await flushPromises()
  expect(list.get().notifications).toMatchObject([{id: 'bare', title: '', timestamp: ''}])
})

test.each([[undefined], [null], [{}], [{notifications: null}]])(
  'a reply without notifications is an empty list: %j',
  async reply => {
    const list = openList(reply)
    await flushPromises()
    const isEmpty = {hasLoaded: true, hasError: false, hasMore: false, unreadCount: 0}
    expect(list.get()).toMatchObject({...isEmpty, notifications: []})
  },
)

test('a Wi-Fi login page counts as a failed load', async () => {
  const list = openList('<title>Welcome to our Wi-Fi</title>')
  await flushPromises()
  expect(list.get()).toMatchObject({hasError: true, hasLoaded: false})
})

test('socket events with incomplete payloads change only what they contain', async () => {
  const list = openList({
    notifications: [createNotification('milk')],
    unreadCount: 1,
    total: 1,
    page: 1,
  })
  await flushPromises()
  for (const event of ['new', 'unread-count', 'read']) list.push(`notifications:${event}`)
  list.push('notifications:new', {notification: createNotification('milk'), unreadCount: 9})
  expect(list.get()).toMatchObject({unreadCount: 1, notifications: [{isRead: false}]})
  list.push('notifications:read-all')
  expect(list.get()).toMatchObject({unreadCount: 0, notifications: [{isRead: true}]})
})
