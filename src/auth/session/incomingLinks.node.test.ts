import fc from 'fast-check'
import {createTestService} from '../../../service/testing'
import {createSessionDevice} from '../../../testing/sessionDevice'
import {flushPromises} from '../../../testing/virtualClock'
import {SESSION_STORAGE_KEYS} from './storage'

/** Generates malicious deep links from all parameters that the app reads. */
const linksWith = (secrets: readonly string[]) =>
  fc
    .tuple(
      fc.constantFrom('tandeomobile://', 'tandeomobile:/', 'https://tandeo.example/', ''),
      fc.constantFrom('auth-callback', 'a/auth-callback', 'settings', 'verify-email', 'tasks', '%'),
      fc.constantFrom('?', '#', '?a#', '/?'),
      fc.array(
        fc.oneof(
          fc.constantFrom(
            ...secrets.flatMap(secret => [
              `access_token=${secret}`,
              `device_session_token=${secret}`,
              `deviceSessionToken=${secret}`,
              `code=${secret}`,
              `token=${secret}`,
            ]),
            'access_token=%E0%A4',
            'error=Call+555',
            'telegramLink=callback',
          ),
          fc.string(),
        ),
        {maxLength: 5},
      ),
    )
    .map(([scheme, path, mark, fields]) => scheme + path + mark + fields.join('&'))

test.each([
  ['signed out', false, 0],
  ['signed out, 31 minutes after starting a sign-in', false, 31],
  ['signed in', true, 0],
])('unsolicited links neither sign in nor out: %s', async (_situation, isSignedIn, minutesAgo) => {
  const {service, control, email, password, signIn} = createTestService()
  const {accessToken, deviceSessionToken} = signIn('stranger@example.com')
  const secrets = [accessToken, deviceSessionToken]
  const device = createSessionDevice(service)
  let session = await device.start()
  if (isSignedIn) await session.get().loginWithEmail(email, password)
  if (isSignedIn || minutesAgo > 0) await session.get().startOAuthLogin('google')
  device.clock.set(device.clock.now() + minutesAgo * 60_000)
  await flushPromises()

  const allowed = isSignedIn ? ['/auth/session/refresh', '/users/me', '/user-settings'] : []
  const property = fc.asyncProperty(linksWith(secrets), fc.boolean(), async (link, opensApp) => {
    control.forgetRequests()
    device.launchUrl = opensApp ? link : null
    if (opensApp) session = await device.start()
    else device.openUrl(link)
    await flushPromises()
    const {user, isAuthenticated, lastAuthError} = session.get()
    expect([isAuthenticated, user?.email]).toEqual([isSignedIn, isSignedIn ? email : undefined])
    expect(lastAuthError ?? '').not.toMatch(/555/)
    const sent = control.requests()
    expect(sent.filter(({path}) => !allowed.includes(path))).toEqual([])
    const persistedAndSent = JSON.stringify([
      sent,
      [...device.secure.values],
      [...device.plain.values],
    ])
    expect(secrets.filter(secret => persistedAndSent.includes(secret))).toEqual([])
  })
  await fc.assert(property, {numRuns: 300})
  expect(device.plain.values.has(SESSION_STORAGE_KEYS.providerSignInStarted)).toBe(
    isSignedIn || minutesAgo > 0,
  )
})

test('an ID from a link can’t change the endpoint of a request', async () => {
  const {service, control, email, password} = createTestService()
  const session = await createSessionDevice(service).start()
  await session.get().loginWithEmail(email, password)
  const id = fc.string({
    unit: fc.constantFrom('.', '/', '\\', '%', '2', 'e', 'E', '?', '#', '@', ':', ' '),
  })
  const property = fc.asyncProperty(id, async text => {
    control.forgetRequests()
    const path = `/notes/${encodeURIComponent(text)}/chat`
    await session
      .get()
      .apiFetch(path)
      .catch(() => null)
    const isRefused = text === '.' || text === '..'
    const paths = new Set(control.requests().map(request => request.path))
    // After a 404, the app also requests /users/me.
    paths.delete('/users/me')
    expect([...paths]).toEqual(isRefused ? [] : [path])
  })
  await fc.assert(property, {numRuns: 1000, examples: [['.'], ['..'], ['%2e.']]})
})
