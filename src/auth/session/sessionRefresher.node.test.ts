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
  // The PIN opens from here on.
  world.device.biometricResult = {success: false, error: 'user_cancel'}
  return world
}

describe('an app that is killed', () => {
  test('at any step of a renewal finds its session, its user and both locks again', async () => {
    const {device, email} = await withBothLocks()

    async function expectEverything() {
      const session = await device.start()
      expect(session.get()).toMatchObject({pinUnlockRequired: true, biometricUnlockRequired: true})
      expect(await session.get().unlockWithPin(PIN)).toBe(true)
      await flushPromises()
      expect(session.get()).toMatchObject({isAuthenticated: true, user: {email}})
      return session
    }

    for (const isCarriedOut of [false, true]) {
      let isKilled = true
      for (let step = 1; isKilled; step += 1) {
        const session = await device.start('/', run => run.killAt(step, isCarriedOut))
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

  test('at any step of somebody else’s sign-in never shows one user with the other’s session', async () => {
    const {device, email, password, signIn} = await signedIn()
    const boris = signIn('boris@example.com')
    for (const isCarriedOut of [false, true]) {
      let isKilled = true
      for (let step = 1; isKilled; step += 1) {
        let session = await device.start()
        if (session.get().user?.email !== email) {
          await session.get().logout()
          await session.get().loginWithEmail(email, password)
        }
        session.get().reauthenticateForPin()
        // As a renewal leaves it that was cut off at its last step.
        const [accessToken, deviceSessionToken] = [
          SESSION_STORAGE_KEYS.accessToken,
          SESSION_STORAGE_KEYS.deviceSessionToken,
        ].map(key => device.secure.values.get(key))
        const renewed = JSON.stringify({accessToken, deviceSessionToken})
        device.secure.values.set(SESSION_STORAGE_KEYS.renewedTokens, renewed)
        device.lastRun().killAt(step, isCarriedOut)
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

test('tokens from before a renewal sign nobody in once the new ones were used', async () => {
  const {device, control, session} = await signedIn()
  const old = new Map(device.secure.values)
  control.intercept({path: '/user-settings', status: 401})
  await session.get().apiFetch('/user-settings')
  old.forEach((value, key) => device.secure.values.set(key, value))
  const again = await device.start()
  expect(again.get()).toMatchObject({isAuthenticated: false, accessToken: null})
  expect(await again.get().getRealtimeAccessToken()).toBeNull()
})

describe('two tabs of one browser', () => {
  test('take turns in renewing, and neither is signed out', async () => {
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

  test('the one that somebody else has signed in from leaves the new session alone', async () => {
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

  test('a sign-out ends the other one although its tokens are still there', async () => {
    const {device, session: first, control} = await signedIn()
    const second = await device.openTab()
    control.intercept({path: '/auth/logout', delayMs: 1000})
    const signOut = first.get().logout()
    await flushPromises()
    expect(await second.get().getRealtimeAccessToken()).toBeNull()
    await device.clock.advance(1000)
    await signOut
    expect(device.restarts).toEqual([second])
  })

  test('a sign-out without a connection ends the other one as soon as it is looked at', async () => {
    const {device, session: first, control} = await signedIn()
    const second = await device.openTab()
    control.intercept({path: '/auth/logout', loses: 'request'})
    await first.get().logout()
    expect(device.restarts).toEqual([])
    device.setAppState('active')
    await flushPromises()
    expect(device.restarts).toEqual([second])
  })

  test('the one without a user follows a sign-in in the other as soon as it is looked at', async () => {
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
])('a keystore that can’t give %s for once costs neither session nor lock', async key => {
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

test('whoever signs in while the device’s storage fails stays in after the next start', async () => {
  const {device, email, password} = await signedIn()
  device.plain.failing.add(SESSION_STORAGE_KEYS.pinEnabled)
  const session = await device.start()
  device.plain.failing.clear()
  await session.get().loginWithEmail(email, password)
  await flushPromises()
  expect((await device.start()).get()).toMatchObject({isAuthenticated: true, user: {email}})
})
