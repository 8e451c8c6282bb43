import type {UserProfile} from '@/auth/types'
import {createMemoryStore} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {createFirstEntry, type FirstEntryAccount} from './firstEntry'
import {type FirstEntryFlow, storageKey} from './flow'

const open = {
  version: 2,
  phase: 'awaiting-ai',
  notificationsCompleted: false,
  biometricsCompleted: false,
} as const
const stored = (changes: Partial<FirstEntryFlow> = {}): FirstEntryFlow => ({
  ...open,
  notificationsCompleted: true,
  biometricsCompleted: true,
  phase: 'training',
  ...changes,
})

const service = (training: string, notifications: string, biometrics: string, pin?: string) => ({
  version: 1,
  training,
  device: {notifications, biometrics, pin},
})

const account = (user: object, changes: Partial<FirstEntryAccount> = {}): FirstEntryAccount => ({
  isAuthenticated: true,
  isBootstrapping: false,
  pinEnabled: false,
  pinPromptDismissed: false,
  apiFetch: async () => undefined,
  mergeUser: () => {},
  refreshUser: async () => true,
  user: {id: 'anna', aiProcessingEnabled: true, ...user} as UserProfile,
  ...changes,
})

function begin(record?: unknown) {
  const device = createMemoryStore()
  if (record) device.values.set(storageKey('anna'), JSON.stringify(record))
  return {device, ...createFirstEntry(device)}
}

const done = service('show', 'enabled', 'skipped', 'skipped')

test.each([
  [
    'AI is undecided',
    {aiProcessingEnabled: undefined, firstEntryOnboarding: done},
    undefined,
    'awaiting-ai',
  ],
  ['the service knows of nothing', {}, undefined, 'idle'],
  ['everything is done', {firstEntryOnboarding: done}, undefined, 'idle'],
  [
    'another device is new',
    {firstEntryOnboarding: service('show', 'pending', 'pending')},
    undefined,
    'notifications',
  ],
  [
    'only the training is left',
    {firstEntryOnboarding: service('pending', 'enabled', 'skipped', 'enabled')},
    undefined,
    'training',
  ],
  [
    'the PIN is open',
    {firstEntryOnboarding: service('pending', 'enabled', 'skipped', 'pending')},
    undefined,
    'pin',
  ],
  [
    'the service has done, the device has not',
    {firstEntryOnboarding: done},
    stored({phase: 'pin'}),
    'pin',
  ],
  ['the PIN was never settled', {}, stored({pinCompleted: false}), 'pin'],
  [
    'the service answers nonsense',
    {firstEntryOnboarding: service('pending', 'enabled', 'denied')},
    stored({pinCompleted: true}),
    'training',
  ],
  ['the device keeps an older record', {}, {...stored(), version: 1}, 'idle'],
  ['the device keeps a broken record', {}, {...stored(), pinCompleted: 'yes'}, 'idle'],
])('%s', async (_situation, user, record, phase) => {
  const {setAccount, get} = begin(record)
  setAccount(account(user))
  await flushPromises()
  expect(get()).toMatchObject({phase, resolvedFor: 'anna'})
})

test('what changes while the device is still reading counts', async () => {
  const {setAccount, get} = begin()
  setAccount(account({aiProcessingEnabled: undefined}))
  setAccount(account({firstEntryOnboarding: done}, {pinEnabled: true}))
  await flushPromises()
  expect(get()).toMatchObject({phase: 'idle', flow: null, resolvedFor: 'anna'})
})

test('whoever signs out halfway goes on there, and is asked no more at the end', async () => {
  const {setAccount, get, operations, device} = begin()
  const newcomer = account({aiProcessingEnabled: undefined})
  setAccount(newcomer)
  await flushPromises()
  await operations.completeAi()
  await operations.completeNotifications()
  // A newer user record moves nobody.
  setAccount(account({firstEntryOnboarding: service('pending', 'pending', 'pending')}))
  expect(get().phase).toBe('biometrics')

  setAccount({...newcomer, isAuthenticated: false})
  expect(get()).toEqual({phase: 'idle', flow: null, resolvedFor: null})
  setAccount(account({}))
  await flushPromises()
  expect(get().phase).toBe('biometrics')
  await operations.completeBiometrics()
  expect(get().phase).toBe('pin')
  await operations.completePin()
  await operations.completeFirstEntryFlow()
  expect(get()).toMatchObject({phase: 'complete', flow: null})
  expect(device.values.size).toBe(0)
})

test('a second device asks only what no device has answered yet', async () => {
  const {setAccount, get, operations, device} = begin()
  setAccount(account({firstEntryOnboarding: service('self_guided', 'pending', 'pending')}))
  await flushPromises()
  await operations.completeNotifications()
  await operations.completeBiometrics()
  expect(get().phase).toBe('pin')
  await operations.completePin()
  expect(get()).toMatchObject({phase: 'complete', flow: null})
  expect(device.values.size).toBe(0)
})

test('an answer of the service that says nothing is a failure', async () => {
  const {setAccount, operations} = begin()
  setAccount(account({}, {apiFetch: async () => ({version: 1, training: 'show'})}))
  await expect(operations.saveFirstEntryStep('pin', 'skipped')).rejects.toThrow(
    'First-entry onboarding response is invalid.',
  )
})
