import {type TestDevice, createTestService} from '../../../service/testing'
import {API_URL, type SessionDevice, createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {OFFLINE_ACCOUNT_KEY} from '../pin/pinRecord'
import {SESSION_STORAGE_KEYS} from './storage'

const REFRESH = '/auth/session/refresh'
const EXPIRED = 'Your session expired. Sign in again.'

function setUp() {
  const world = createTestService()
  const device = createSessionDevice(world.service)
  const count = (path: string) => world.control.requests({path}).length
  return {...world, device, count}
}

async function signedIn() {
  const world = setUp()
  const session = await world.device.start()
  await session.get().loginWithEmail(world.email, world.password)
  await flushPromises()
  world.control.forgetRequests()
  world.device.routes.length = 0
  return {...world, session}
}

/** Stubs the provider's page: it returns to the app with this query. */
const stubProviderCallback = (device: SessionDevice, query: string) => {
  device.browse = async () => ({type: 'success', url: `tandeomobile://auth-callback?${query}`})
}

describe('signing in', () => {
  test('a new user registers, opens the link in the email and is signed in', async () => {
    const {control, device, count} = setUp()
    const session = await device.start()
    expect(device.routes).toEqual(['/auth'])
    const email = 'new@example.com'
    expect(
      await session.get().registerWithEmail({email, password: 'long enough', name: ' '}),
    ).toEqual({email})
    expect(control.requests({path: '/auth/register/email'}).at(-1)!.body).not.toHaveProperty('name')
    await expect(session.get().loginWithEmail(email, 'long enough')).rejects.toMatchObject({
      status: 401,
      message: expect.stringContaining('verified'),
    })
    expect(session.get().isAuthenticated).toBe(false)

    session.setPath('/verify-email')
    const token = new URL(control.mails({to: email})[0]!.link!).searchParams.get('token')!
    control.forgetRequests()
    // A new user remounts the screen, which sends the request again.
    await Promise.all([session.get().confirmEmail(token), session.get().confirmEmail(token)])
    await flushPromises()
    expect(count('/auth/confirm/email')).toBe(1)
    expect(session.get()).toMatchObject({isAuthenticated: true, user: {email}})
    expect(device.routes.at(-1)).toBe('/')
  })

  test('a registration accepts any text as its response, but not a captive portal’s page', async () => {
    const {control, device} = setUp()
    const session = await device.start()
    const register = () => session.get().registerWithEmail({email: 'a@b.example', password: 'x'})
    control.intercept({path: '/auth/register/email', status: 200, body: 'OK'})
    await expect(register()).resolves.toBeUndefined()
    control.intercept({path: '/auth/register/email', status: 200, page: '<html>Which room?'})
    await expect(register()).rejects.toThrow(TypeError)
  })

  test('a token that is only in the header is used to load the user', async () => {
    const {control, device, email, password, count} = setUp()
    const session = await device.start()
    control.intercept({path: '/auth/login/email', omits: ['accessToken', 'user']})
    await session.get().loginWithEmail(email, password)
    await flushPromises()
    expect(session.get()).toMatchObject({isAuthenticated: true, user: {email}})
    expect(count(REFRESH)).toBe(0)
  })

  test('a sign-in fails if its tokens can’t be stored', async () => {
    const {device, email, password} = setUp()
    const session = await device.start()
    device.secure.failing.add(SESSION_STORAGE_KEYS.deviceSessionToken)
    await expect(session.get().loginWithEmail(email, password)).rejects.toThrow()
    await flushPromises()
    expect(session.get()).toMatchObject({isAuthenticated: false, isBootstrapping: false})
    device.secure.failing.clear()
    expect((await device.start()).get().user).toBeNull()
  })

  test('the account receives the device’s language and time zone at a sign-in and when they change', async () => {
    const {control, device, email, password} = setUp()
    const session = await device.start()
    const sent = () => {
      const bodies = control.requests({method: 'PATCH', path: '/user-settings'}).map(r => r.body)
      control.forgetRequests()
      return bodies
    }
    const returnToApp = async () => {
      device.setAppState('active')
      await flushPromises()
    }
    await session.get().loginWithEmail(email, password)
    expect(sent()).toEqual([{lang: 'en', timezone: 'Europe/Madrid'}])
    await returnToApp()
    expect(sent()).toEqual([])

    device.timeZone = 'Asia/Tokyo'
    await returnToApp()
    expect(sent()).toEqual([{timezone: 'Asia/Tokyo'}])
    device.language = 'es'
    control.intercept({path: '/user-settings', status: 503})
    await returnToApp()
    expect(await session.syncDeviceSettings()).toBe('es')
    expect(sent()).toEqual([{lang: 'es'}, {lang: 'es'}])
  })

  test('a language chosen in the settings is kept after signing out and in', async () => {
    const {control, device, email, password, session} = await signedIn()
    device.languageChoosers.add(session.get().user!.id)
    await session.get().logout()
    control.forgetRequests()
    await session.get().loginWithEmail(email, password)
    const sent = control.requests({method: 'PATCH', path: '/user-settings'})
    expect(sent.map(({body}) => body)).toEqual([{timezone: 'Europe/Madrid'}])
  })

  test('the account receives the device’s language again when it changes back after a choice', async () => {
    const {control, device, session} = await signedIn()
    const userId = session.get().user!.id
    control.forgetRequests()
    device.language = 'es'
    device.languageChoosers.add(userId)
    await session.syncDeviceSettings()
    device.language = 'en'
    device.languageChoosers.delete(userId)
    await session.syncDeviceSettings()
    const sent = control.requests({method: 'PATCH', path: '/user-settings'})
    expect(sent.map(({body}) => body)).toEqual([{lang: 'en'}])
  })
})

describe('keeping the session', () => {
  test('a hundred simultaneous 401s cause one refresh and one retry each', async () => {
    const {control, device, session, count} = await signedIn()
    const refusal = {path: '/user-settings', method: 'GET', status: 401, times: 50}
    control.intercept(refusal)
    // These get their 401 after the token has already been refreshed.
    control.intercept({...refusal, delayMs: 1000})
    const {apiFetch} = session.get()
    const calls = Promise.all(Array.from({length: 100}, () => apiFetch('/user-settings')))
    await flushPromises()
    await device.clock.advance(1000)
    const replies = await calls
    expect(replies.every(reply => (reply as {lang: string}).lang === 'en')).toBe(true)
    expect(count(REFRESH)).toBe(1)
    expect(count('/user-settings')).toBe(200)
    expect(session.get().apiFetch).toBe(apiFetch)
  })

  test('a file isn’t sent with an expired token', async () => {
    const {control, device, session, count} = await signedIn()
    const upload = () =>
      session.get().apiFetch('/media/audio', {method: 'POST', body: new FormData()})
    control.intercept({path: '/media/audio', status: 200, body: {}, times: 2})
    device.clock.set(Date.now())
    await upload()
    expect(count(REFRESH)).toBe(0)
    device.clock.set(Date.now() + 16 * 60_000)
    await upload()
    expect([count(REFRESH), count('/media/audio')]).toEqual([1, 2])
  })

  test('a second 401 reaches the caller without another refresh', async () => {
    const {control, session, count} = await signedIn()
    control.intercept({path: '/user-settings', status: 401, times: 2})
    await expect(session.get().apiFetch('/user-settings')).rejects.toMatchObject({status: 401})
    expect(count(REFRESH)).toBe(1)
    expect(session.get().isAuthenticated).toBe(true)
  })

  test.each([401, 404])(
    'a refresh that fails with %i ends the session with a message',
    async status => {
      const {control, device, session} = await signedIn()
      control.intercept({path: '/user-settings', status: 401})
      control.intercept({path: REFRESH, status, times: 2})
      await expect(session.get().apiFetch('/user-settings')).rejects.toThrow(
        'SERVER_SESSION_UNAVAILABLE',
      )
      await flushPromises()
      expect(session.get()).toMatchObject({isAuthenticated: false, lastAuthError: EXPIRED})
      expect(device.routes).toContain('/auth')
      expect(device.warnings).toHaveLength(1)
      expect([...device.secure.values.keys()]).toEqual([SESSION_STORAGE_KEYS.fingerprint])
    },
  )

  test('a 404 from a gateway doesn’t end the session', async () => {
    const {control, session} = await signedIn()
    const elsewhere = {status: 404, body: 'no route matched'}
    for (const paths of [[REFRESH], [REFRESH, '/users/me']]) {
      control.intercept({path: '/user-settings', status: 401})
      for (const path of paths) control.intercept({path, ...elsewhere})
      await session
        .get()
        .apiFetch('/user-settings')
        .catch(() => {})
      expect(session.get().isAuthenticated).toBe(true)
    }
  })

  test('a request that preserves the session doesn’t refresh it to confirm a 404', async () => {
    const {control, session, count} = await signedIn()
    control.intercept({path: '/user-settings', status: 404, times: 2})
    control.intercept({path: '/users/me', status: 401})
    const {apiFetch} = session.get()
    await expect(
      apiFetch('/user-settings', {preserveSessionOnUnauthorized: true}),
    ).rejects.toMatchObject({status: 404})
    expect(count(REFRESH)).toBe(0)
  })

  test('other refresh errors don’t end the session', async () => {
    const {control, session} = await signedIn()
    const page = {status: 404, page: '<html>Not Found</html>'}
    for (const trouble of [{status: 503}, page, {omits: ['deviceSessionToken']}]) {
      control.intercept({path: '/user-settings', status: 401})
      control.intercept({path: REFRESH, ...trouble})
      await expect(session.get().apiFetch('/user-settings')).rejects.toThrow()
      expect(session.get().isAuthenticated).toBe(true)
      expect(session.get().lastAuthError).not.toMatch(/[A-Z]{2}/)
    }
    expect(await session.get().apiFetch('/user-settings')).toMatchObject({lang: 'en'})
  })

  test.each([200, 401, 404, 502])(
    'an HTML page with status %i counts as a lost connection',
    async status => {
      const {control, session, count} = await signedIn()
      const page = '<h1>Sign in to our network</h1>'
      control.intercept({path: '/users/me', status, page})
      await expect(session.get().apiFetch('/users/me', {method: 'DELETE'})).rejects.toThrow(
        TypeError,
      )
      expect(count(REFRESH)).toBe(0)
      control.intercept({path: '/user-settings', status: 401})
      control.intercept({path: REFRESH, status, page, times: 2})
      await expect(session.get().apiFetch('/user-settings')).rejects.toThrow()
      expect(session.get().isAuthenticated).toBe(true)
    },
  )

  test('a 413 from a proxy is reported as a file that is too large', async () => {
    const {control, session} = await signedIn()
    control.intercept({path: '/notes/audio', status: 413, page: '<h1>Too large</h1>'})
    const upload = session.get().apiFetch('/notes/audio', {method: 'POST'})
    await expect(upload).rejects.toMatchObject({status: 413})
  })

  test('an offline start shows the stored account, and the session works once online', async () => {
    const {device, email} = await signedIn()
    device.network.setOnline(false)
    const session = await device.start()
    expect(session.get()).toMatchObject({
      isAuthenticated: true,
      isBootstrapping: false,
      user: {email},
    })
    device.network.setOnline(true)
    expect(await session.get().apiFetch('/users/me')).toMatchObject({email})
  })

  test('an account stored with other credentials is not shown before the service replies', async () => {
    const {control, device, email} = await signedIn()
    const stored = device.plain.values.get(OFFLINE_ACCOUNT_KEY)!
    const {user} = JSON.parse(stored) as {user: unknown}
    device.plain.values.set(
      OFFLINE_ACCOUNT_KEY,
      JSON.stringify({user, binding: 'of another token'}),
    )
    control.intercept({path: REFRESH, delayMs: 1000})
    const session = await device.start()
    expect(session.get()).toMatchObject({isBootstrapping: true, user: null})
    await device.clock.advance(1000)
    expect(session.get()).toMatchObject({isAuthenticated: true, user: {email}})
  })

  test('a start with failing storage is signed out with an error, and the next start restores the session', async () => {
    const {device, email} = await signedIn()
    device.plain.failing.add(SESSION_STORAGE_KEYS.pinEnabled)
    const session = await device.start()
    expect(session.get()).toMatchObject({
      isAuthenticated: false,
      isBootstrapping: false,
      lastAuthError: 'Could not restore the saved session',
      fingerprint: expect.stringMatching(/^.{36}$/),
    })
    device.plain.failing.clear()
    expect((await device.start()).get().user).toMatchObject({email})
  })

  test('a refresh without a reply times out after ten seconds', async () => {
    const {control, device} = await signedIn()
    control.intercept({path: REFRESH, delayMs: 60_000})
    const session = await device.start()
    await device.clock.advance(10_000)
    expect(session.get()).toMatchObject({
      isAuthenticated: true,
      lastAuthError: expect.stringContaining('did not respond in time'),
    })
  })

  test('returning to the foreground refreshes a token that is about to expire', async () => {
    const {device, count} = await signedIn()
    device.clock.set(Date.now())
    device.setAppState('active')
    await flushPromises()
    expect(count(REFRESH)).toBe(0)
    device.clock.set(Date.now() + 24 * 60 * 60_000)
    device.setAppState('active')
    await flushPromises()
    expect(count(REFRESH)).toBe(1)
  })

  test('requests of the previous user are aborted after another user signs in', async () => {
    const {control, session, signIn, password} = await signedIn()
    const boris = signIn('boris@example.com')
    const {apiFetch} = session.get()
    control.intercept({path: '/users/me', method: 'GET', delayMs: 1000})
    const inFlight = apiFetch('/users/me')
    const outcome = expect(inFlight).rejects.toMatchObject({name: 'AbortError'})
    await flushPromises()
    await session.get().loginWithEmail(boris.email, password)
    await outcome
    await expect(apiFetch('/users/me')).rejects.toMatchObject({name: 'AbortError'})
    expect(session.get().apiFetch).not.toBe(apiFetch)
    expect(await session.get().apiFetch('/users/me')).toMatchObject({email: boris.email})
  })

  test('refreshing the user changes no function and shows no loading screen', async () => {
    const {control, device, session, request} = await signedIn()
    const before = session.get()
    let wasHidden = false
    session.subscribe(() => {
      const {isAuthenticated, isBootstrapping} = session.get()
      wasHidden ||= !isAuthenticated || isBootstrapping
    })
    request('PATCH', '/users/me', {name: 'Anna Karenina'})
    control.intercept({path: '/users/me', method: 'GET', delayMs: 1000})
    const loading = session.get().refreshUser()
    await device.clock.advance(1000)
    expect(await loading).toBe(true)
    const after = session.get()
    expect(after.user?.name).toBe('Anna Karenina')
    expect(wasHidden).toBe(false)
    const replaced = Object.entries(after).filter(
      ([member, value]) =>
        typeof value === 'function' && value !== before[member as keyof typeof before],
    )
    expect(replaced).toEqual([])
    expect(await before.apiFetch('/users/me')).toMatchObject({name: 'Anna Karenina'})
  })

  test('a stale user response doesn’t overwrite a newer change', async () => {
    const {control, device, session} = await signedIn()
    control.intercept({path: '/users/me', method: 'GET', delayMs: 1000})
    const loading = session.get().refreshUser()
    await flushPromises()
    const aiProcessingEnabled = {aiProcessingEnabled: false}
    await session.get().apiFetch('/users/me', {
      method: 'PATCH',
      body: JSON.stringify(aiProcessingEnabled),
    })
    session.get().mergeUser(aiProcessingEnabled)
    await device.clock.advance(1000)
    expect(await loading).toBe(true)
    expect(session.get().user).toMatchObject(aiProcessingEnabled)
  })

  test('a request with a replaced token is aborted before it is sent', async () => {
    const {session, count} = await signedIn()
    const headers = {Authorization: 'Bearer old'}
    await expect(session.guardedFetch(`${API_URL}/users/me`, {headers})).rejects.toMatchObject({
      name: 'AbortError',
    })
    expect(count('/users/me')).toBe(0)
  })
})

describe('ending the session', () => {
  test('tokens restored to the device after a sign-out are ignored', async () => {
    const {device, session, control} = await signedIn()
    const tokens = new Map(device.secure.values)
    await session.get().logout()
    expect(control.requests({path: '/auth/logout'})).toHaveLength(1)
    expect(device.routes).toContain('/auth')
    tokens.forEach((value, key) => device.secure.values.set(key, value))
    const again = await device.start()
    expect(again.get()).toMatchObject({isAuthenticated: false, user: null, accessToken: null})
    expect([...device.secure.values.keys()]).toEqual([SESSION_STORAGE_KEYS.fingerprint])
  })

  test('signing out waits at most ten seconds for the service', async () => {
    const {service, control, email, password} = createTestService()
    const device = createSessionDevice(service, {endPushNotifications: () => new Promise(() => {})})
    const session = await device.start()
    await session.get().loginWithEmail(email, password)
    control.intercept({path: '/auth/logout', delayMs: 60_000})
    const loggingOut = session.get().logout()
    await device.clock.advance(10_000)
    await loggingOut
    expect(session.get().accessToken).toBeNull()
  })

  test('a 401 during a sign-out shows no "session expired" message', async () => {
    const {control, device, session} = await signedIn()
    control.intercept({path: '/auth/logout', delayMs: 3000})
    const loggingOut = session.get().logout()
    await flushPromises()
    await expect(session.get().apiFetch('/users/me')).rejects.toThrow()
    await flushPromises()
    expect(session.get().lastAuthError).toBeNull()
    expect(device.routes).toEqual([])
    await device.clock.advance(3000)
    await loggingOut
    expect(session.get()).toMatchObject({user: null, lastAuthError: null})
    expect(device.routes).toContain('/auth')
  })

  test('an interrupted token write signs out at the next start', async () => {
    const {device} = await signedIn()
    device.plain.values.set(SESSION_STORAGE_KEYS.sessionWritePending, '1')
    expect((await device.start()).get().isAuthenticated).toBe(false)
    expect(device.plain.values.has(SESSION_STORAGE_KEYS.sessionWritePending)).toBe(false)
    expect(device.plain.values.has(SESSION_STORAGE_KEYS.loggedOut)).toBe(false)
  })

  test('deleting the account suspends the session until it is completed or cancelled', async () => {
    const {device, session} = await signedIn()
    session.get().beginAccountDeletion()
    await flushPromises()
    expect(session.get().isAuthenticated).toBe(false)
    expect(device.routes).toEqual([])
    expect(await session.get().apiFetch('/users/me')).toBeTruthy()
    session.get().cancelAccountDeletion()
    expect(session.get().isAuthenticated).toBe(true)
    session.get().beginAccountDeletion()
    await session.get().completeAccountDeletion()
    expect(device.routes).toContain('/auth')
    expect((await device.start()).get().user).toBeNull()
  })
})

describe('deep links', () => {
  const callback = (query: string) => `tandeomobile://auth-callback?${query}`
  const tokensOf = ({accessToken, deviceSessionToken}: TestDevice) =>
    `access_token=${accessToken}&device_session_token=${deviceSessionToken}`

  test('a provider sign-in completes even if the app was killed in between', async () => {
    const {device, signIn} = setUp()
    const boris = signIn('boris@example.com', 'fingerprint')
    device.secure.values.set(SESSION_STORAGE_KEYS.fingerprint, 'fingerprint')
    let session = await device.start()
    await session.get().startOAuthLogin('google')
    device.launchUrl = callback(tokensOf(boris))
    session = await device.start('/auth-callback')
    expect(session.get()).toMatchObject({isAuthenticated: true, user: {email: boris.email}})
    expect(device.routes.at(-1)).toBe('/')

    // After a restart, Android delivers the launch URL again.
    await session.get().logout()
    session = await device.start('/auth-callback')
    expect(session.get()).toMatchObject({
      isAuthenticated: false,
      lastAuthError: 'Could not complete sign-in',
    })
  })

  test('a code that arrives twice is exchanged once, and again after a failure', async () => {
    const {control, device, count} = setUp()
    const session = await device.start()
    stubProviderCallback(device, 'code=one')
    await session.get().startOAuthLogin('google')
    expect(session.get().lastAuthError).toBe('The sign-in code is not valid')
    control.intercept({path: '/auth/exchange', delayMs: 100, status: 503})
    device.openUrl(callback('code=one'))
    device.openUrl(callback('code=one'))
    await device.clock.advance(100)
    expect(count('/auth/exchange')).toBe(2)
  })

  test.each([
    ['no sign-in was started on this device', 0, (tokens: string) => callback(tokens)],
    ['it was started too long ago', 31, (tokens: string) => callback(tokens)],
    ['the URL is not the callback', 1, (tokens: string) => `tandeomobile://tasks?${tokens}`],
  ])('nobody is signed in when %s', async (_situation, minutesAgo, address) => {
    const {device, signIn, control} = setUp()
    const stranger = signIn('stranger@example.com')
    const session = await device.start()
    if (minutesAgo > 0) {
      await session.get().startOAuthLogin('google')
      device.clock.set(device.clock.now() + minutesAgo * 60_000)
    }
    control.forgetRequests()
    device.openUrl(address(tokensOf(stranger)))
    await flushPromises()
    expect(session.get()).toMatchObject({isAuthenticated: false, user: null})
    expect(control.requests()).toEqual([])
  })

  test('links don’t replace a signed-in session', async () => {
    const {device, session, signIn, control, email} = await signedIn()
    const stranger = signIn('stranger@example.com')
    await device.plain.setItem(
      SESSION_STORAGE_KEYS.providerSignInStarted,
      String(device.clock.now()),
    )
    device.openUrl(callback(tokensOf(stranger)))
    await flushPromises()
    expect(session.get().user).toMatchObject({email})

    await session.get().registerWithEmail({email: 'other@example.com', password: 'long enough'})
    const mail = control.mails({to: 'other@example.com'})[0]!
    await session.get().confirmEmail(new URL(mail.link!).searchParams.get('token')!)
    expect(session.get().user).toMatchObject({email})
  })

  test('error texts from links are not shown', async () => {
    const {device, email, password} = setUp()
    const session = await device.start()
    const linked = 'tandeomobile://settings?telegramLink=callback&error=Call+555'
    device.openUrl(linked)
    await flushPromises()
    expect(session.get().lastAuthError).toBeNull()
    await session.get().startOAuthLogin('google')
    device.openUrl(callback('error=Call+555'))
    await flushPromises()
    expect(session.get().lastAuthError).toBe('Could not complete sign-in')
    await session.get().loginWithEmail(email, password)
    device.openUrl(linked)
    await flushPromises()
    expect(session.get().lastAuthError).toMatch(/^Telegram: [^5]+$/)
  })

  test('a rejected token shows an error and ends loading', async () => {
    const {device, control} = setUp()
    const session = await device.start('/auth-callback')
    control.intercept({
      path: '/users/me',
      status: 500,
      body: {message: 'Out of order', code: 'LATER'},
    })
    stubProviderCallback(device, 'access_token=a.b.c')
    await session.get().startOAuthLogin('apple')
    expect(session.get().lastAuthError).toMatch(/apple/)
    await session.get().startOAuthLogin('google')
    expect(session.get()).toMatchObject({lastAuthError: 'Out of order', isBootstrapping: false})
  })
})

test.each([
  [
    'a message from the service',
    {status: 503, body: {message: 'Back at noon', code: 'LATER'}},
    ' (Back at noon)',
  ],
  ['an HTML page from a proxy', {status: 502, body: '<html>Bad gateway</html>'}, ''],
  ['no connection', {loses: 'request' as const}, ''],
])('a sign-in that fails to start shows readable text only: %s', async (_why, trouble, reason) => {
  const {control, device} = setUp()
  const session = await device.start()
  control.intercept({path: '/auth/login/telegram/oidc/start', ...trouble})
  await session.get().startOAuthLogin('telegram')
  expect(session.get().lastAuthError).toBe(`Telegram: could not get the sign-in URL${reason}`)
})

test('a provider sign-in times out without a reply', async () => {
  const {control, device} = setUp()
  const session = await device.start()
  control.intercept({path: '/auth/login/telegram/oidc/start', loses: 'request', delayMs: 1e9})
  const starting = session.get().startOAuthLogin('telegram')
  await flushPromises()
  await device.clock.advance(60_000)
  await starting
  expect(session.get().lastAuthError).toBe('Telegram: could not get the sign-in URL')
})

test.each([
  ['google', 'access+denied', 'Could not complete sign-in (access denied)'],
  ['google', 'access_denied', 'Could not complete sign-in'],
  [
    'telegram',
    'access+denied',
    'Telegram: sign-in did not complete after authorization (access denied)',
  ],
] as const)(
  'a sign-in that %s rejects with "%s" shows readable text only',
  async (provider, reason, text) => {
    const {device} = setUp()
    const session = await device.start()
    stubProviderCallback(device, `error=${reason}`)
    await session.get().startOAuthLogin(provider)
    expect(session.get().lastAuthError).toBe(text)
  },
)

test('an email sign-in times out without a reply', async () => {
  const {control, device} = setUp()
  const session = await device.start()
  control.intercept({path: '/auth/login/email', delayMs: 86_400_000})
  const signingIn = session.get().loginWithEmail('anna@example.com', 'long enough')
  const refused = expect(signingIn).rejects.toThrow(TypeError)
  await device.clock.advance(60_000)
  await refused
})

describe('the route guard', () => {
  test.each([
    ['/tasks', ['/auth']],
    ['/auth-callback', []],
    ['/book/anna', []],
    ['/bookings', ['/auth']],
  ])('signed out on %s', async (path, routes) => {
    const {device} = setUp()
    await device.start(path)
    expect(device.routes).toEqual(routes)
  })

  test('after "Forgot PIN", only sign-in requests and routes are allowed', async () => {
    const {device, session, control, email, password} = await signedIn()
    session.get().reauthenticateForPin()
    session.setPath('/activity')
    await flushPromises()
    expect(device.routes).toEqual(['/auth', '/auth'])
    await expect(session.get().apiFetch('/users/me')).rejects.toThrow('LOCAL_UNLOCK_REQUIRED')
    expect(await session.get().getRealtimeAccessToken()).toBeNull()
    expect(session.get().accessToken).toBeNull()
    device.setAppState('active')
    await flushPromises()
    expect(control.requests()).toEqual([])

    await session.get().startOAuthLogin('telegram')
    expect(control.requests().map(({path, headers}) => [path, headers.authorization])).toEqual([
      ['/auth/login/telegram/oidc/start', undefined],
    ])

    await session.get().loginWithEmail(email, password)
    await flushPromises()
    expect(session.get()).toMatchObject({
      isAuthenticated: true,
      pinSetupMode: 'reset',
      pinSetupPromptVisible: true,
    })
  })
})

test('tokens and PINs are never written to unencrypted storage or the log', async () => {
  const pins = ['730591', '862047']
  const logged: unknown[] = []
  for (const method of ['log', 'warn', 'error', 'info', 'debug'] as const)
    jest.spyOn(console, method).mockImplementation((...details) => void logged.push(details))
  const {control, device, session, email, password, signIn} = await signedIn()
  const secretsWritten = new Set<string>()
  const collectSecrets = () => device.secure.written.forEach(secret => secretsWritten.add(secret))
  control.intercept({path: '/user-settings', status: 401})
  await session.get().apiFetch('/user-settings')
  await session.get().setPin(pins[0]!)
  session.get().showPinSetupPrompt()
  await session.get().setPin(pins[1]!, pins[0])
  const again = await device.start()
  await again.get().unlockWithPin(pins[0]!)
  await again.get().unlockWithPin(pins[1]!)
  await flushPromises()
  collectSecrets()
  await again.get().logout()
  await again
    .get()
    .loginWithEmail('nobody@example.com', password)
    .catch(() => undefined)
  const {accessToken, deviceSessionToken} = signIn('boris@example.com')
  stubProviderCallback(
    device,
    `access_token=${accessToken}&device_session_token=${deviceSessionToken}`,
  )
  await again.get().startOAuthLogin('google')
  await again.get().logout()
  await again.get().loginWithEmail(email, password)
  control.intercept({path: REFRESH, status: 401})
  expect((await device.start()).get().lastAuthError).toBe(EXPIRED)
  collectSecrets()

  const fingerprint = device.secure.values.get(SESSION_STORAGE_KEYS.fingerprint)
  const secrets = [...secretsWritten, ...pins, password].filter(secret => secret !== fingerprint)
  expect(secrets).toEqual(expect.arrayContaining([accessToken, deviceSessionToken]))
  // The keystore contains a hash of the PIN, never its digits.
  expect(pins.filter(pin => device.secure.written.some(text => text.includes(pin)))).toEqual([])
  const unencrypted = JSON.stringify([device.plain.written, logged, device.warnings])
  expect(secrets.filter(secret => unencrypted.includes(secret))).toEqual([])
})
