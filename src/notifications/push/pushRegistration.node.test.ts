import {createTestService} from '../../../service/testing'
import type {ApiFetch} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import type {NotificationPermission} from '@/platform/types'
import {
  describePushRegistrationFailure,
  endPushNotifications,
  registerCurrentDeviceForPush,
  resumePushNotifications,
  unregisterCurrentPushDevice,
} from './pushRegistration'

const mockPhone = {
  permission: 'granted' as NotificationPermission,
  answer: 'granted' as NotificationPermission,
  token: 'token' as string | null,
  asked: 0,
}

const mockStored = new Map<string, string>()
jest.mock('@/platform/keyValue', () => ({
  keyValueStore: {
    getItem: async (key: string) => mockStored.get(key) ?? null,
    setItem: async (key: string, value: string) => void mockStored.set(key, value),
    removeItem: async (key: string) => void mockStored.delete(key),
  },
}))
jest.mock('@/platform/notifications', () => ({
  loadNotifications: async () => ({
    setPresentation() {},
    setChannel: async () => {},
    getPermission: async () => mockPhone.permission,
    async requestPermission() {
      mockPhone.asked += 1
      return mockPhone.answer
    },
    getPushToken: async () => mockPhone.token,
  }),
}))

beforeEach(() => {
  Object.assign(mockPhone, {permission: 'granted', answer: 'granted', token: 'token', asked: 0})
})

function openAccount(settings: Record<string, unknown> = {}) {
  const {request} = createTestService()
  request('PATCH', '/user-settings', settings)
  const writes: unknown[] = []
  const apiFetch: ApiFetch = async (path, {method = 'GET', body} = {}) => {
    const change = body ? (JSON.parse(body as string) as unknown) : undefined
    if (change) writes.push(change)
    return request(method, path, change)
  }
  const register = (requestPermission = false) =>
    registerCurrentDeviceForPush({apiFetch, fingerprint: 'phone', requestPermission})
  return {register, writes, apiFetch, request, read: () => request('GET', '/user-settings')}
}

test.each([
  ['never decided, not asking', {permission: 'undetermined'}, false, 'permission-not-requested', 0],
  ['denied, not asking', {permission: 'denied'}, false, 'permission-denied', 0],
  ['denied again', {permission: 'denied', answer: 'denied'}, true, 'permission-denied', 1],
  ['no push project', {permission: 'denied', token: null}, true, 'missing-project-id', 1],
])(
  'without permission or token, nothing is registered: %s',
  async (_case, phone, mayAsk, status, asked) => {
    Object.assign(mockPhone, phone)
    const {register, writes} = openAccount()
    expect(await register(mayAsk)).toMatchObject({status})
    expect([writes, mockPhone.asked]).toEqual([[], asked])
  },
)

test('registering a phone keeps the entries of other clients', async () => {
  const {register, read} = openAccount({pwaSettings: {tasks: {enabled: 'true'}, desktop: {a: 1}}})
  expect(await register()).toEqual({status: 'registered', provider: 'expo', platform: 'android'})
  expect(read()).toMatchObject({
    notificationsEnabled: true,
    pwaNotificationsEnabled: true,
    pwaSettings: {
      workspace: null,
      tasks: {enabled: 'true'},
      desktop: {a: 1},
      mobile: {deviceId: 'phone', enabled: true, token: 'token'},
    },
  })
})

test.each([[undefined], [null]])('an account without settings can register: %j', async settings => {
  const {apiFetch, read} = openAccount()
  const withoutSettings: ApiFetch = async (path, options) =>
    options?.method ? apiFetch(path, options) : settings
  await registerCurrentDeviceForPush({
    apiFetch: withoutSettings,
    fingerprint: 'phone',
    requestPermission: false,
  })
  expect(read()).toMatchObject({pwaSettings: {mobile: {enabled: true}}})
})

const browser = {workspace: {enabled: true}}

test.each([
  ['others have push', {pwaSettings: browser}, {notificationsEnabled: true}, true],
  ['nobody else has push', {notificationsEnabled: true}, {notificationsEnabled: true}, false],
  [
    'notifications were switched off',
    {notificationsEnabled: false, pwaSettings: browser},
    {notificationsEnabled: false},
    true,
  ],
])('unregistering a phone: %s', async (_case, settings, expected, pwaNotificationsEnabled) => {
  const {apiFetch, read} = openAccount(settings)
  await unregisterCurrentPushDevice(apiFetch)
  expect(read()).toMatchObject({...expected, pwaNotificationsEnabled})
  expect((read().pwaSettings as {mobile: object}).mobile).toEqual({
    enabled: false,
    updatedAt: expect.any(String),
  })
})

test('unregistering cancels a registration in progress', async () => {
  const {register, apiFetch, read} = openAccount()
  await Promise.all([register(), unregisterCurrentPushDevice(apiFetch)])
  expect(read()).toMatchObject({
    pwaNotificationsEnabled: false,
    pwaSettings: {mobile: {enabled: false}},
  })
})

test.each([
  ['push was on', {pwaSettings: {mobile: {enabled: true}}}, {}, 'granted', true],
  ['push was off', {notificationsEnabled: true}, {}, 'granted', false],
  [
    'notifications were switched off meanwhile',
    {pwaSettings: {mobile: {enabled: true}}},
    {notificationsEnabled: false},
    'granted',
    false,
  ],
  [
    'the system no longer allows them',
    {pwaSettings: {mobile: {enabled: true}}},
    {},
    'denied',
    false,
  ],
] as const)(
  'signing out and in again: %s',
  async (_case, settings, changedMeanwhile, permission, isEnabled) => {
    const {apiFetch, request, read} = openAccount(settings)
    await endPushNotifications(apiFetch, 'anna')
    const isRegistered = () =>
      (read().pwaSettings as {mobile?: {enabled: boolean}}).mobile?.enabled === true
    expect(isRegistered()).toBe(false)
    request('PATCH', '/user-settings', changedMeanwhile)
    mockPhone.permission = permission
    await resumePushNotifications(apiFetch, 'phone', 'boris', () => true)
    expect(isRegistered()).toBe(false)
    await resumePushNotifications(apiFetch, 'phone', 'anna', () => true)
    expect(isRegistered()).toBe(isEnabled)
  },
)

const pushIsOn = {pwaSettings: {mobile: {enabled: true}}}

describe('with two phones', () => {
  beforeEach(() => jest.useFakeTimers({advanceTimers: true}))
  afterEach(() => jest.useRealTimers())
  const waitTwoMinutes = () => jest.setSystemTime(Date.now() + 120_000)

  test('push that the other phone has switched off since a sign-out stays off', async () => {
    const {apiFetch, register, read} = openAccount(pushIsOn)
    await endPushNotifications(apiFetch, 'anna')
    waitTwoMinutes()
    await register()
    await unregisterCurrentPushDevice(apiFetch)
    await resumePushNotifications(apiFetch, 'phone', 'anna', () => true)
    expect(read()).toMatchObject({pwaSettings: {mobile: {enabled: false}}})
  })

  test('push returns although the other phone has signed out, too', async () => {
    const {apiFetch, read} = openAccount(pushIsOn)
    await endPushNotifications(apiFetch, 'anna')
    waitTwoMinutes()
    await endPushNotifications(apiFetch, 'anna')
    await resumePushNotifications(apiFetch, 'phone', 'anna', () => true)
    expect(read()).toMatchObject(pushIsOn)
  })
})

test.each([
  ['in another format', () => new Date().toISOString().replace(/\.\d+Z$/, '+00:00')],
  ['as its own time', () => new Date(Date.now() + 2000).toISOString()],
  ['not at all', () => undefined],
])('push returns if the service stores the time of the sign-out %s', async (_case, getTime) => {
  const {apiFetch, request, read} = openAccount(pushIsOn)
  await endPushNotifications(apiFetch, 'anna')
  const mobile = {enabled: false, updatedAt: getTime()}
  request('PATCH', '/user-settings', {pwaSettings: {mobile}})
  await resumePushNotifications(apiFetch, 'phone', 'anna', () => true)
  expect(read()).toMatchObject(pushIsOn)
})

test('push returns after a sign-out in an earlier version, which stored no time', async () => {
  const mobile = {enabled: false, updatedAt: '2025-03-10T09:00:00.000Z'}
  const {apiFetch, read} = openAccount({pwaSettings: {mobile}})
  mockStored.set('tandeo.mobile.push.ended_by_sign_out.anna', 'true')
  await resumePushNotifications(apiFetch, 'phone', 'anna', () => true)
  expect(read()).toMatchObject(pushIsOn)
})

test('registering right after unregistering takes effect', async () => {
  const {register, apiFetch, read} = openAccount()
  await Promise.all([unregisterCurrentPushDevice(apiFetch), register()])
  expect(read()).toMatchObject({pwaSettings: {mobile: {enabled: true}}})
})

test('each status has a text', () => {
  i18n.setLanguage('en')
  const describe = (status: string) => describePushRegistrationFailure({status})
  expect(describe('registered')).toBe('')
  expect(describe('unsupported')).toBe('Push notifications are unavailable in this environment.')
  expect(describe('on fire')).toBe('Could not enable push notifications.')
})
