import fc from 'fast-check'
import {createTestService} from '../../../service/testing'
import {createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import type {AppStateValue, BiometricKind} from '@/platform/types'
import {LOCAL_PIN_KEY} from '../pin/pinRecord'
import {rememberPostAuthRedirect} from '../postAuthRedirect'
import {SESSION_STORAGE_KEYS} from './storage'

const PIN = '2580'
const WRONG = '1111'
const MAX_COOLDOWN = 300_000

async function signedIn() {
  const world = createTestService()
  const device = createSessionDevice(world.service)
  // The biometric prompt is cancelled unless a test sets another result.
  device.biometricResult = {success: false, error: 'user_cancel'}
  const session = await device.start()
  await session.get().loginWithEmail(world.email, world.password)
  await flushPromises()
  return {...world, device, session}
}

async function withPin() {
  const world = await signedIn()
  await world.session.get().setPin(PIN)
  await flushPromises()
  return world
}

const failureOf = (work: Promise<unknown>) =>
  work.then(
    () => 'done',
    (error: Error) => error.message,
  )

test('unlocking the app opens the saved redirect', async () => {
  const {device} = await withPin()
  const session = await device.start()
  expect(session.get().pinUnlockRequired).toBe(true)
  await rememberPostAuthRedirect('/invite/token', device.plain)
  await session.get().unlockWithPin(PIN)
  await flushPromises()
  expect(device.routes.at(-1)).toBe('/invite/token')
})

describe('PIN attempts', () => {
  /** Computes the expected results from the number of failures and the clock alone. */
  function createModel() {
    let failures = 0
    let retryAt = 0
    const limitCooldown = (now: number) => (retryAt = Math.min(retryAt, now + MAX_COOLDOWN))
    return {
      limitCooldown,
      isExhausted: () => failures === 10,
      tryPin(isRight: boolean, now: number) {
        limitCooldown(now)
        if (failures === 10) return 'reauthRequired'
        if (retryAt > now) return 'cooldown'
        failures = isRight ? 0 : failures + 1
        const wait = Math.min(MAX_COOLDOWN, 30_000 * 2 ** (failures - 5))
        retryAt = failures < 5 ? 0 : now + wait
        if (isRight) return 'open'
        return failures === 10 ? 'reauthRequired' : 'invalid'
      },
    }
  }

  const codes: Record<string, string> = {
    done: 'open',
    LOCAL_PIN_INVALID: 'invalid',
    LOCAL_PIN_COOLDOWN: 'cooldown',
    LOCAL_PIN_REAUTH_REQUIRED: 'reauthRequired',
  }

  const step = fc.oneof(
    {weight: 12, arbitrary: fc.constant({type: 'wrong'} as const)},
    {weight: 1, arbitrary: fc.constant({type: 'right'} as const)},
    {weight: 3, arbitrary: fc.constant({type: 'restart'} as const)},
    {
      weight: 6,
      arbitrary: fc.record({type: fc.constant('wait' as const), ms: fc.nat(MAX_COOLDOWN)}),
    },
    {
      weight: 3,
      arbitrary: fc.record({
        type: fc.constant('setClock' as const),
        ms: fc.integer({min: -(10 ** 10), max: 10 ** 10}),
      }),
    },
  )

  test('neither restarts nor clock changes allow an eleventh attempt or extend the cooldown', async () => {
    const property = fc.asyncProperty(
      fc.array(step, {minLength: 10, maxLength: 60}),
      async steps => {
        const {device, ...world} = await withPin()
        const model = createModel()
        let session = world.session

        /** Enters the PIN on the lock screen, or in the settings when the app is unlocked. */
        async function tryPin(pin: string) {
          const auth = session.get()
          if (!auth.pinUnlockRequired) {
            auth.showPinSetupPrompt()
            return codes[await failureOf(auth.setPin(PIN, pin))]
          }
          const isOpen = await auth.unlockWithPin(pin)
          await flushPromises()
          return isOpen ? 'open' : session.get().pinUnlockError
        }

        const {clock} = device
        for (const action of steps) {
          if (action.type === 'wait') await clock.advance(action.ms)
          else if (action.type === 'setClock') clock.set(clock.now() + action.ms)
          else if (action.type === 'restart') {
            session = await device.start()
            model.limitCooldown(clock.now())
            expect(session.get().pinUnlockRequired).toBe(true)
          } else {
            const isRight = action.type === 'right'
            expect(await tryPin(isRight ? PIN : WRONG)).toBe(model.tryPin(isRight, clock.now()))
          }
        }
        await tryPin(WRONG)
        model.tryPin(false, clock.now())
        await clock.advance(MAX_COOLDOWN)
        expect(await tryPin(PIN)).toBe(model.isExhausted() ? 'reauthRequired' : 'open')
      },
    )
    await fc.assert(property, {numRuns: 60})
  })

  test('an attempt counts even if the app is killed during it', async () => {
    const {device} = await withPin()
    const session = await device.start()
    // The app is killed before the attempt's first write resolves.
    const write = jest.spyOn(device.secure, 'setItem').mockImplementation(async (key, value) => {
      device.secure.values.set(key, value)
      return new Promise(() => {})
    })
    void session.get().unlockWithPin(WRONG)
    await flushPromises()
    write.mockRestore()
    await device.start()
    expect(JSON.parse(device.secure.values.get(LOCAL_PIN_KEY)!)).toMatchObject({failures: 1})
  })

  test('a PIN stored by an older version is migrated at the first unlock', async () => {
    const {device} = await signedIn()
    device.plain.values.set(SESSION_STORAGE_KEYS.pinEnabled, 'true')
    device.secure.values.set(SESSION_STORAGE_KEYS.legacyPin, PIN)
    let session = await device.start()
    expect(await session.get().unlockWithPin(WRONG)).toBe(false)
    expect(session.get().pinUnlockError).toBe('invalid')
    expect(await session.get().unlockWithPin(PIN)).toBe(true)
    expect(device.secure.values.has(SESSION_STORAGE_KEYS.legacyPin)).toBe(false)
    session = await device.start()
    expect(await session.get().unlockWithPin(PIN)).toBe(true)
  })

  test('attempts at a PIN stored by an older version are limited, too', async () => {
    const {device} = await signedIn()
    device.plain.values.set(SESSION_STORAGE_KEYS.pinEnabled, 'true')
    device.secure.values.set(SESSION_STORAGE_KEYS.legacyPin, PIN)
    const errors: string[] = []
    for (let count = 0; count < 10; count += 1) {
      const session = await device.start()
      await session.get().unlockWithPin(WRONG)
      errors.push(session.get().pinUnlockError)
      await device.clock.advance(MAX_COOLDOWN)
    }
    expect(errors).toEqual([...Array<string>(9).fill('invalid'), 'reauthRequired'])
    const session = await device.start()
    expect(await session.get().unlockWithPin(PIN)).toBe(false)
  })

  test('a PIN that the device can’t verify requires signing in again', async () => {
    const {device} = await signedIn()
    device.plain.values.set(SESSION_STORAGE_KEYS.pinServerEnabled, 'true')
    const session = await device.start()
    expect(session.get()).toMatchObject({
      pinUnlockRequired: true,
      pinUnlockError: 'reauthRequired',
    })
    expect(await session.get().unlockWithPin(PIN)).toBe(false)
  })
})

describe('changing the PIN', () => {
  type Auth = ReturnType<Awaited<ReturnType<typeof signedIn>>['session']['get']>

  test.each<[string, (auth: Auth) => Promise<void>, string]>([
    [
      'a change without the current PIN',
      auth => (auth.showPinSetupPrompt(), auth.setPin('9999')),
      'LOCAL_PIN_INVALID',
    ],
    [
      'a change with a wrong current PIN',
      auth => (auth.showPinSetupPrompt(), auth.setPin('9999', WRONG)),
      'LOCAL_PIN_INVALID',
    ],
    [
      'a removal with a wrong PIN',
      async auth => {
        await auth.disablePinUnlock()
        await auth.setPin(WRONG)
      },
      'LOCAL_PIN_INVALID',
    ],
    ['a first PIN although one is set', auth => auth.setPin('9999'), 'LOCAL_PIN_INVALID'],
    [
      'a first PIN after dismissing the sheet',
      async auth => {
        await auth.dismissPinSetupPrompt()
        await auth.setPin('9999', WRONG)
      },
      'LOCAL_PIN_INVALID',
    ],
    ['a PIN that is too short', auth => auth.setPin('123', PIN), 'Invalid PIN length'],
  ])('%s is rejected', async (_path, change, failure) => {
    const {device, session} = await withPin()
    expect(await failureOf(change(session.get()))).toBe(failure)
    const again = await device.start()
    expect(await again.get().unlockWithPin(PIN)).toBe(true)
  })

  test('a locked app rejects changes to its locks', async () => {
    const {device} = await withPin()
    const {get} = await device.start()
    expect(await failureOf(get().setPin('9999', PIN))).toBe('LOCAL_PIN_REAUTH_REQUIRED')
    expect(await failureOf(get().disableBiometricUnlock())).toBe('LOCAL_UNLOCK_REQUIRED')
    get().reauthenticateForPin()
    expect(await failureOf(get().setPin('9999', PIN))).toBe('LOCAL_PIN_REAUTH_REQUIRED')
  })

  test('the current PIN allows changing and removing it', async () => {
    const {device, session} = await withPin()
    session.get().showPinSetupPrompt()
    expect(session.get()).toMatchObject({pinSetupMode: 'change', pinSetupPromptVisible: true})
    await session.get().setPin('999999', PIN)
    const again = await device.start()
    expect(await again.get().unlockWithPin('999999')).toBe(true)
    await again.get().disablePinUnlock()
    await again.get().setPin('999999')
    expect(again.get()).toMatchObject({pinEnabled: false, pinSetupPromptVisible: false})
    expect((await device.start()).get().isAuthenticated).toBe(true)
  })

  test('a simultaneous session refresh doesn’t affect the change', async () => {
    const {control, session} = await withPin()
    control.intercept({path: '/user-settings', status: 401})
    session.get().showPinSetupPrompt()
    const [, change] = await Promise.all([
      session.get().apiFetch('/user-settings'),
      failureOf(session.get().setPin('9999', PIN)),
    ])
    expect(change).toBe('done')
    expect(session.get().pinSetupPromptVisible).toBe(false)
  })

  test('the new PIN is valid once it is stored, even if a later write fails', async () => {
    const {device, session} = await withPin()
    session.get().showPinSetupPrompt()
    device.plain.failing.add(SESSION_STORAGE_KEYS.pinUserId)
    await session.get().setPin('9999', PIN)
    device.plain.failing.clear()
    expect(await (await device.start()).get().unlockWithPin('9999')).toBe(true)
  })
})

describe('biometrics', () => {
  async function withBiometrics() {
    const world = await withPin()
    world.device.biometricResult = {success: true}
    expect(world.session.get()).toMatchObject({
      biometricSetupPromptVisible: true,
      biometricSetupState: 'offer',
      biometricLabel: 'fingerprint',
    })
    expect(await world.session.get().enableBiometricUnlock()).toBe(true)
    return world
  }

  test('biometrics unlock the PIN lock too, and the session is refreshed only then', async () => {
    const {device, control} = await withBiometrics()
    control.forgetRequests()
    const session = await device.start()
    expect(session.get()).toMatchObject({
      isAuthenticated: true,
      pinUnlockRequired: false,
      biometricUnlockRequired: false,
    })
    expect(control.requests({path: '/auth/session/refresh'})).toHaveLength(1)
  })

  test.each([
    ['user_cancel', 'cancelled'],
    ['authentication_failed', 'failed'],
    ['lockout', 'temporarilyUnavailable'],
    ['not_enrolled', 'notEnrolled'],
  ])(
    'a prompt that ends with %s opens automatically only once; the PIN still unlocks',
    async (code, error) => {
      const {device} = await withBiometrics()
      const prompt = jest.spyOn(device.platform.biometrics, 'authenticate')
      device.biometricResult = {success: false, error: code}
      const session = await device.start()
      expect(session.get()).toMatchObject({
        biometricUnlockRequired: true,
        biometricUnlockError: error,
        isBootstrapping: true,
      })
      expect(prompt).toHaveBeenCalledTimes(1)
      await Promise.all([
        session.get().unlockWithBiometrics(),
        session.get().unlockWithBiometrics(),
      ])
      expect(prompt).toHaveBeenCalledTimes(2)
      expect(await session.get().unlockWithPin(PIN)).toBe(true)
      expect(session.get().biometricUnlockRequired).toBe(false)
    },
  )

  test('a prompt that fails to open shows an error on the lock screen', async () => {
    const {device} = await withBiometrics()
    device.platform.biometrics.authenticate = () => Promise.reject(new Error('No activity'))
    const session = await device.start()
    expect(session.get()).toMatchObject({
      biometricUnlockError: 'temporarilyUnavailable',
      isBiometricAuthenticating: false,
    })
  })

  test('a session that ends while the prompt is open doesn’t enable the lock', async () => {
    const {device, session} = await signedIn()
    device.platform.biometrics.authenticate = async () => {
      await session.get().logout()
      return {success: true}
    }
    expect(await session.get().enableBiometricUnlock()).toBe(false)
    expect(device.plain.values.has(SESSION_STORAGE_KEYS.biometricEnabled)).toBe(false)
  })

  test('the prompt opens only while the app is in the foreground', async () => {
    const {device} = await withBiometrics()
    let appState: AppStateValue = 'background'
    device.platform.appState.get = () => appState
    const session = await device.start()
    expect(session.get().isAuthenticated).toBe(false)
    appState = 'active'
    device.setAppState(appState)
    await flushPromises()
    expect(session.get().isAuthenticated).toBe(true)
  })

  test('a fingerprint enrolled in the system settings unlocks the app on return', async () => {
    const {device} = await withBiometrics()
    const isEnrolled = jest.spyOn(device.platform.biometrics, 'isEnrolled')
    isEnrolled.mockResolvedValue(false)
    const session = await device.start()
    expect(session.get().biometricUnlockError).toBe('notEnrolled')
    isEnrolled.mockRestore()
    device.setAppState('active')
    await flushPromises()
    expect(session.get().isAuthenticated).toBe(true)
  })

  test.each<[BiometricKind[], string]>([
    [['face'], 'Face ID'],
    [['fingerprint'], 'fingerprint'],
    [['fingerprint', 'face'], 'biometrics'],
  ])('a device with %j has the label %s', async (kinds, label) => {
    const {device} = await signedIn()
    device.platform.biometrics.supportedKinds = async () => kinds
    expect((await device.start()).get().biometricLabel).toBe(label)
  })

  test('a declined offer is not shown again', async () => {
    const {device, session} = await signedIn()
    expect(await session.get().enableBiometricUnlock({showResultPrompt: false})).toBe(false)
    expect(session.get().biometricSetupPromptVisible).toBe(false)
    session.setPath('/tasks')
    await flushPromises()
    expect(session.get().biometricSetupPromptVisible).toBe(false)
    expect((await device.start()).get().biometricSetupPromptVisible).toBe(false)
  })

  test('dismissed prompts stay hidden even if the device can’t store that', async () => {
    const {device, session} = await signedIn()
    device.plain.failing
      .add(SESSION_STORAGE_KEYS.biometricPromptDismissed)
      .add(SESSION_STORAGE_KEYS.pinPromptDismissed)
    session.get().showPinSetupPrompt()
    await session.get().dismissPinSetupPrompt()
    await session.get().dismissBiometricSetupPrompt()
    session.setPath('/tasks')
    await flushPromises()
    expect(session.get()).toMatchObject({
      pinSetupPromptVisible: false,
      biometricSetupPromptVisible: false,
    })
  })
})

describe('locked', () => {
  type Session = Awaited<ReturnType<typeof withPin>>['session']

  test('links and app events send no requests and open no routes', async () => {
    const {device, control, signIn} = await withPin()
    const stranger = signIn('stranger@example.com')
    control.forgetRequests()
    device.routes.length = 0
    device.launchUrl = `tandeomobile://auth-callback?access_token=${stranger.accessToken}`
    const session = await device.start('/agents/1')
    for (const url of [
      'tandeomobile://auth-callback?code=one',
      'tandeomobile://settings/integrations?telegramLink=callback',
      'tandeomobile://tasks/1',
    ])
      device.openUrl(url)
    session.setPath('/activity')
    device.setAppState('active')
    await flushPromises()
    const auth = session.get()
    expect(auth).toMatchObject({isBootstrapping: true, isAuthenticated: false, accessToken: null})
    expect(await failureOf(auth.apiFetch('/users/me'))).toBe('LOCAL_UNLOCK_REQUIRED')
    expect(await auth.getRealtimeAccessToken()).toBeNull()
    expect(await auth.refreshUser()).toBe(false)
    expect(control.requests()).toEqual([])
    expect(device.routes).toEqual([])
  })

  test('random actions send only sign-in requests', async () => {
    type Device = Awaited<ReturnType<typeof withPin>>['device']
    const actions: Record<string, (session: Session, device: Device) => unknown> = {
      link: (_, device) => device.openUrl('tandeomobile://auth-callback?code=one'),
      linked: (_, device) => device.openUrl('tandeomobile://settings?telegramLink=callback'),
      foreground: (_, device) => device.setAppState('active'),
      route: session => session.setPath('/agents/1'),
      wrongPin: session => session.get().unlockWithPin(WRONG),
      fingerprint: session => session.get().unlockWithBiometrics(),
      noFingerprint: session => session.get().disableBiometricUnlock(),
      newPin: session => session.get().setPin('9999', WRONG),
      noPin: session => session.get().disablePinUnlock(),
      dismissal: session => session.get().dismissPinSetupPrompt(),
      forgotten: session => session.get().reauthenticateForPin(),
      request: session => session.get().apiFetch('/users/me'),
      user: session => session.get().refreshUser(),
      socket: session => session.get().getRealtimeAccessToken(),
      provider: session => session.get().startOAuthLogin('telegram'),
      failedSignIn: session => session.get().loginWithEmail('anna@example.com', 'wrong'),
      restart: (_, device) => device.start('/activity'),
    }
    const property = fc.asyncProperty(
      fc.array(fc.constantFrom(...Object.keys(actions)), {minLength: 1, maxLength: 25}),
      async names => {
        const {device, control} = await withPin()
        let session = await device.start()
        control.forgetRequests()
        for (const name of names) {
          const result = await Promise.resolve(actions[name]!(session, device)).catch(() => null)
          if (name === 'restart') session = result as Session
          await flushPromises()
          expect(session.get()).toMatchObject({isAuthenticated: false, accessToken: null})
        }
        const sent = control.requests().map(({path, headers}) => [path, headers.authorization])
        const allowed = ['/auth/login/telegram/oidc/start', '/auth/login/email', '/auth/exchange']
        expect(sent.filter(([path, key]) => key || !allowed.includes(path!))).toEqual([])
        expect(device.secure.values.has(LOCAL_PIN_KEY)).toBe(true)
      },
    )
    await fc.assert(property, {numRuns: 100})
  })

  test.each<[string, (session: Session, password: string) => Promise<void>]>([
    ['signing out', ({get}) => get().logout()],
    [
      'a sign-in by another user after "Forgot PIN"',
      async ({get}, password) => {
        get().reauthenticateForPin()
        await get().loginWithEmail('boris@example.com', password)
      },
    ],
  ])('%s ends the locked session on the service, too', async (_way, end) => {
    const {device, control, signIn, password, accessToken} = await withPin()
    signIn('boris@example.com')
    device.platform.endPushNotifications = async apiFetch => {
      await apiFetch('/users/me')
    }
    const session = await device.start()
    await device.clock.advance(24 * 3_600_000)
    control.forgetRequests()
    await end(session, password)
    const [userRequest, logout] = ['/users/me', '/auth/logout'].map(
      path => control.requests({path})[0],
    )
    expect(userRequest?.headers.authorization).toBeTruthy()
    expect(logout?.headers.authorization).toBe(userRequest?.headers.authorization)
    expect(logout?.headers.authorization).not.toBe(`Bearer ${accessToken}`)
  })

  test('signing in to another account after "Forgot PIN" removes both locks', async () => {
    const {device, signIn, password} = await withPin()
    device.biometricResult = {success: true}
    let session = await device.start()
    await session.get().unlockWithPin(PIN)
    await session.get().enableBiometricUnlock()
    await flushPromises()
    device.biometricResult = {success: false, error: 'user_cancel'}
    session = await device.start()
    expect(session.get()).toMatchObject({pinUnlockRequired: true, biometricUnlockRequired: true})
    session.get().reauthenticateForPin()
    const boris = signIn('boris@example.com')
    await session.get().loginWithEmail(boris.email, password)
    await flushPromises()
    expect(session.get()).toMatchObject({
      isAuthenticated: true,
      pinEnabled: false,
      biometricEnabled: false,
      pinSetupPromptVisible: false,
    })
    expect(device.secure.values.has(LOCAL_PIN_KEY)).toBe(false)
    expect((await device.start()).get().isAuthenticated).toBe(true)
  })

  test('after "Forgot PIN", the same account can set a new PIN without the old one', async () => {
    const {device, email, password} = await withPin()
    let session = await device.start()
    session.get().reauthenticateForPin()
    await session.get().loginWithEmail(email, password)
    await flushPromises()
    expect(session.get()).toMatchObject({pinSetupMode: 'reset', pinSetupPromptVisible: true})
    await session.get().setPin('9999')
    session = await device.start()
    expect(await session.get().unlockWithPin(PIN)).toBe(false)
    expect(await session.get().unlockWithPin('9999')).toBe(true)
  })
})
