/*
 * Tests how the first-entry store chooses, advances and ends a flow, using an in-memory device and
 * stubbed account functions. The helpers build the three inputs that decide the phase: the user's
 * record, the service's state and the flow stored on the device. A test passes an account to
 * `setAccount`, flushes the promises so that loading finishes, and then reads the state or calls
 * operations. All accounts have the user ID `anna`, which is also used for the storage key.
 */
import type {UserProfile} from '@/auth/types'
import {createMemoryStore} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {createFirstEntryStore, type FirstEntryAccount} from './firstEntry'
import {type FirstEntryFlow, getFirstEntryStorageKey} from './flow'

/**
 * Has no `pinCompleted`, so the PIN counts as open.
 */
const open = {
  version: 2,
  phase: 'awaiting-ai',
  notificationsCompleted: false,
  biometricsCompleted: false,
} as const
/**
 * By default the phase is `training` without a completed PIN. Loading such a flow moves it back to
 * `pin`, unless a change here or the account marks the PIN as done.
 */
const stored = (changes: Partial<FirstEntryFlow> = {}): FirstEntryFlow => ({
  ...open,
  notificationsCompleted: true,
  biometricsCompleted: true,
  phase: 'training',
  ...changes,
})

/**
 * Without the last argument the PIN has no status, which doesn't count as completed.
 */
const service = (training: string, notifications: string, biometrics: string, pin?: string) => ({
  version: 1,
  training,
  device: {notifications, biometrics, pin},
})

/**
 * The first argument changes the user, the second the account around it. An explicit
 * `aiProcessingEnabled: undefined` overrides the default and makes the AI question undecided.
 */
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

/**
 * The record is `unknown`, so that outdated and invalid flows can be stored too. It must be on the
 * device before `setAccount` starts reading.
 */
function createTestFlow(record?: unknown) {
  const device = createMemoryStore()
  if (record) device.values.set(getFirstEntryStorageKey('anna'), JSON.stringify(record))
  return {device, ...createFirstEntryStore(device)}
}

/**
 * No step is pending. A skipped PIN is as final as an enabled one.
 */
const done = service('show', 'enabled', 'skipped', 'skipped')

// Each row has the situation, the changes to the user, the stored record and the expected phase.
test.each([
  [
    'AI is undecided',
    {aiProcessingEnabled: undefined, firstEntryOnboarding: done},
    undefined,
    'awaiting-ai',
  ],
  ['the service has no first-entry state', {}, undefined, 'idle'],
  ['the service has all steps completed', {firstEntryOnboarding: done}, undefined, 'idle'],
  [
    'this device is new to the service',
    {firstEntryOnboarding: service('show', 'pending', 'pending')},
    undefined,
    'notifications',
  ],
  [
    'only the training is open',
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
    'the service has all steps completed, but the device has an open PIN step',
    {firstEntryOnboarding: done},
    stored({phase: 'pin'}),
    'pin',
  ],
  ['the stored PIN step is open', {}, stored({pinCompleted: false}), 'pin'],
  [
    'the service sends an unknown status',
    {firstEntryOnboarding: service('pending', 'enabled', 'denied')},
    stored({pinCompleted: true}),
    'training',
  ],
  ['the stored flow has an older version', {}, {...stored(), version: 1}, 'idle'],
  ['the stored flow is invalid', {}, {...stored(), pinCompleted: 'yes'}, 'idle'],
])('%s', async (_situation, user, record, phase) => {
  const {setAccount, get} = createTestFlow(record)
  setAccount(account(user))
  // `setAccount` doesn't wait for loading. Checking `resolvedFor` as well tells a loaded `idle`
  // from the initial one.
  await flushPromises()
  expect(get()).toMatchObject({phase, resolvedFor: 'anna'})
})

test('account changes during hydration are applied', async () => {
  const {setAccount, get} = createTestFlow()
  setAccount(account({aiProcessingEnabled: undefined}))
  // Arrives while the first load is still reading, and makes it outdated. If the first result were
  // applied, the phase would be `awaiting-ai`.
  setAccount(account({firstEntryOnboarding: done}, {pinEnabled: true}))
  await flushPromises()
  expect(get()).toMatchObject({phase: 'idle', flow: null, resolvedFor: 'anna'})
})

test('the flow continues after a sign-out, and its stored state is deleted at the end', async () => {
  const {setAccount, get, operations, device} = createTestFlow()
  const newcomer = account({aiProcessingEnabled: undefined})
  setAccount(newcomer)
  await flushPromises()
  await operations.completeAi()
  await operations.completeNotifications()
  // An updated user record doesn't change the current step.
  setAccount(account({firstEntryOnboarding: service('pending', 'pending', 'pending')}))
  // The flow is already loaded for this user, so the new record replaces the account but not the
  // phase.
  expect(get().phase).toBe('biometrics')

  setAccount({...newcomer, isAuthenticated: false})
  // Signing out resets the state in memory and keeps the record on the device.
  expect(get()).toEqual({phase: 'idle', flow: null, resolvedFor: null})
  // This user has no first-entry state from the service, so the phase below can only come from the
  // device.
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

test('a second device skips the training choice made on the first one', async () => {
  const {setAccount, get, operations, device} = createTestFlow()
  setAccount(account({firstEntryOnboarding: service('self_guided', 'pending', 'pending')}))
  await flushPromises()
  await operations.completeNotifications()
  await operations.completeBiometrics()
  // The PIN is still asked for, because its status belongs to the device, while the training
  // choice belongs to the account.
  expect(get().phase).toBe('pin')
  await operations.completePin()
  expect(get()).toMatchObject({phase: 'complete', flow: null})
  expect(device.values.size).toBe(0)
})

test('an incomplete response of the service is an error', async () => {
  const {setAccount, operations} = createTestFlow()
  // The reply lacks `device`. It is checked before `mergeUser`, so an invalid reply doesn't reach
  // the stored user.
  setAccount(account({}, {apiFetch: async () => ({version: 1, training: 'show'})}))
  await expect(operations.saveFirstEntryStep('pin', 'skipped')).rejects.toThrow(
    'First-entry onboarding response is invalid.',
  )
})
