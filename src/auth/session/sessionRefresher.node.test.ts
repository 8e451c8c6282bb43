import {createTestService} from '../../../service/testing'
import {createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {SESSION_STORAGE_KEYS} from './storage'

const PIN = '2580'
const REFRESH = '/auth/session/refresh'

async function signedIn() {
  const world = createTestService()
  const device = createSessionDevice(world.service)
  const session = await device.start()
  await session.get().loginWithEmail(world.email, world.password)
  await flushPromises()
  return {...world, device, session}
}

async function withBothLocks() {
  const world = await signedIn()
  await world.session.get().setPin(PIN)
  await world.session.get().enableBiometricUnlock()
  await flushPromises()
  // Biometric prompts are cancelled from here on, so the tests unlock with the PIN.
  world.device.biometricResult = {success: false, error: 'user_cancel'}
  return world
}

describe('killing the app', () => {
  test('at any step of a refresh keeps the session, its user and both locks', async () => {
    const {device, email} = await withBothLocks()

    async function expectEverything() {
      const session = await device.start()
      expect(session.get()).toMatchObject({pinUnlockRequired: true, biometricUnlockRequired: true})
      expect(await session.get().unlockWithPin(PIN)).toBe(true)
      await flushPromises()
      expect(session.get()).toMatchObject({isAuthenticated: true, user: {email}})
      return session
    }

    for (const isWriteApplied of [false, true]) {
      let isKilled = true
      for (let step = 1; isKilled; step += 1) {
        const session = await device.start('/', run => run.killAt(step, isWriteApplied))
        void session.get().unlockWithPin(PIN)
        await flushPromises()
        isKilled = device.lastRun().isOver()
        device.network.setOnline(false)
        await expectEverything()
        device.network.setOnline(true)
        const again = await expectEverything()
        expect(await again.get().apiFetch('/users/me')).toMatchObject({email})
      }
    }
  })

  test('at any step of another user’s sign-in never mixes the two sessions', async () => {
    const {device, email, password, signIn} = await signedIn()
    const boris = signIn('boris@example.com')
    for (const isWriteApplied of [false, true]) {
      let isKilled = true
      for (let step = 1; isKilled; step += 1) {
        let session = await device.start()
        if (session.get().user?.email !== email) {
          await session.get().logout()
          await session.get().loginWithEmail(email, password)
        }
        session.get().reauthenticateForPin()
        // The state after a refresh that was interrupted at its last step.
        const [accessToken, deviceSessionToken] = [
          SESSION_STORAGE_KEYS.accessToken,
          SESSION_STORAGE_KEYS.deviceSessionToken,
        ].map(key => device.secure.values.get(key))
        const refreshed = JSON.stringify({accessToken, deviceSessionToken})
        device.secure.values.set(SESSION_STORAGE_KEYS.refreshedTokens, refreshed)
        device.lastRun().killAt(step, isWriteApplied)
        void session.get().loginWithEmail(boris.email, password)
        await flushPromises()
        isKilled = device.lastRun().isOver()

        const isCutOff = device.plain.values.has(SESSION_STORAGE_KEYS.sessionWritePending)
        device.network.setOnline(false)
        const shown = (await device.start()).get().user?.email
        device.network.setOnline(true)
        session = await device.start()
        const found = session.get().user?.email
        expect(isCutOff ? [undefined] : [undefined, email, boris.email]).toContain(found)
        if (shown) expect(found).toBe(shown)
        if (found) expect(await session.get().apiFetch('/users/me')).toMatchObject({email: found})
      }
    }
  })
})

test('old tokens are rejected once the refreshed ones were used', async () => {
  const {device, control, session} = await signedIn()
  const old = new Map(device.secure.values)
  control.intercept({path: '/user-settings', status: 401})
  await session.get().apiFetch('/user-settings')
  old.forEach((value, key) => device.secure.values.set(key, value))
  const again = await device.start()
  expect(again.get()).toMatchObject({isAuthenticated: false, accessToken: null})
  expect(await again.get().getRealtimeAccessToken()).toBeNull()
})

describe('two browser tabs', () => {
  test('refresh in turn, and neither is signed out', async () => {
    const {device, session: first, control, email} = await signedIn()
    const second = await device.openTab()
    control.forgetRequests()
    for (const {get} of [first, second, first, first, second]) {
      control.intercept({path: '/user-settings', status: 401})
      expect(await get().apiFetch('/user-settings')).toMatchObject({lang: 'en'})
    }
    const refusals = {path: '/user-settings', status: 401, times: 2}
    control.intercept(refusals)
    await Promise.all([first, second].map(({get}) => get().apiFetch('/user-settings')))
    expect(control.requests({path: REFRESH})).toHaveLength(7)
    for (const {get} of [first, second])
      expect(get()).toMatchObject({isAuthenticated: true, user: {email}})
    expect((await device.start()).get()).toMatchObject({isAuthenticated: true, user: {email}})
  })

  test('a tab reloads after another user signed in in the other tab', async () => {
    const {device, session: first, control, signIn, password} = await signedIn()
    const second = await device.openTab()
    const boris = signIn('boris@example.com')
    await first.get().logout()
    await first.get().loginWithEmail(boris.email, password)
    await flushPromises()
    await expect(second.get().apiFetch('/users/me')).rejects.toThrow('SERVER_SESSION_UNAVAILABLE')
    await flushPromises()
    expect(device.restarts).toEqual([second])
    expect(control.requests({path: REFRESH}).length).toBeGreaterThan(0)
    expect((await device.start()).get().user).toMatchObject({email: boris.email})
  })

  test('a tab reloads during a sign-out in the other tab, even while tokens are still stored', async () => {
    const {device, session: first, control} = await signedIn()
    const second = await device.openTab()
    control.intercept({path: '/user-settings', status: 401})
    // Refreshes the tokens, so the second tab still has the old ones.
    await first.get().apiFetch('/user-settings')
    control.intercept({path: '/auth/logout', delayMs: 1000})
    const signOut = first.get().logout()
    await flushPromises()
    expect(await second.get().getRealtimeAccessToken()).toBeNull()
    await device.clock.advance(1000)
    await signOut
    expect(device.restarts).toEqual([second])
  })

  test('after an offline sign-out, the other tab reloads when it becomes visible', async () => {
    const {device, session: first, control} = await signedIn()
    const second = await device.openTab()
    control.intercept({path: '/auth/logout', loses: 'request'})
    await first.get().logout()
    expect(device.restarts).toEqual([])
    device.setAppState('active')
    await flushPromises()
    expect(device.restarts).toEqual([second])
  })

  test('after a sign-in, the other signed-out tab reloads when it becomes visible', async () => {
    const {device, session: first, email, password} = await signedIn()
    await first.get().logout()
    const second = await device.openTab('/auth')
    device.setAppState('active')
    await flushPromises()
    expect(device.restarts).toEqual([])
    await first.get().loginWithEmail(email, password)
    device.setAppState('active')
    await flushPromises()
    expect(device.restarts).toEqual([second])
  })
})

test.each([
  SESSION_STORAGE_KEYS.accessToken,
  SESSION_STORAGE_KEYS.deviceSessionToken,
  SESSION_STORAGE_KEYS.fingerprint,
])('a temporary failure to read %s loses neither session nor locks', async key => {
  const {device, email} = await withBothLocks()
  device.secure.failing.add(key)
  expect((await device.start()).get().isAuthenticated).toBe(false)
  device.secure.failing.clear()
  const session = await device.start()
  expect(session.get()).toMatchObject({pinUnlockRequired: true, biometricUnlockRequired: true})
  await session.get().unlockWithPin(PIN)
  await flushPromises()
  expect(session.get()).toMatchObject({isAuthenticated: true, user: {email}})
})

test('signing in after a start with failing storage is kept at the next start', async () => {
  const {device, email, password} = await signedIn()
  device.plain.failing.add(SESSION_STORAGE_KEYS.pinEnabled)
  const session = await device.start()
  device.plain.failing.clear()
  await session.get().loginWithEmail(email, password)
  await flushPromises()
  expect((await device.start()).get()).toMatchObject({isAuthenticated: true, user: {email}})
})
