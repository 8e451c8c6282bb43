import {createTestService, type TestDevice} from '../testing'

const CALLBACK = 'tandeomobile://auth-callback'

const googleAddress = (fingerprint: string, redirectUri = CALLBACK) => {
  const state = encodeURIComponent(JSON.stringify({fingerprint, redirectUri, locale: 'en'}))
  const query = new URLSearchParams({
    client_id: 'tandeo',
    redirect_uri: 'http://localhost:4010/auth/login/google',
    state,
  })
  return `https://accounts.example/o/oauth2/v2/auth?${query}`
}

/** Signs in on the provider's page and confirms a link. Returns the address that the app gets. */
function signInAt({call}: TestDevice, url: string, answer: Record<string, string>, isLink = false) {
  expect(call('GET', `/provider-sign-in?url=${encodeURIComponent(url)}`).status).toBe(200)
  const {headers} = call('POST', '/provider-sign-in', {url, ...answer})
  const callback = headers!.location!
  const page = isLink ? call('POST', callback, {choice: 'allow'}) : call('GET', callback)
  const address = /const url = (".*")/.exec(String(page.body))?.[1]
  return address ? new URL(JSON.parse(address) as string) : page
}

const codeOf = (address: unknown) => (address as URL).searchParams.get('code')

test('a Google sign-in returns a code that works once, only on the device that started it', () => {
  const device = createTestService()
  const signIn = () =>
    codeOf(
      signInAt(device, googleAddress(device.fingerprint), {
        choice: 'allow',
        account: 'Vera@gmail.test',
        name: 'Вера',
      }),
    )
  const code = signIn()
  const exchange = (headers?: Record<string, string>) =>
    device.call('POST', '/auth/exchange', {code}, headers)
  expect(exchange({'x-fingerprint': 'another'}).status).toBe(400)
  const session = exchange()
  expect(session).toMatchObject({status: 200, body: {user: {name: 'Вера'}}})
  expect(exchange().status).toBe(400)
  expect(device.call('POST', '/auth/exchange', {code: signIn()}).body).toMatchObject({
    user: {id: (session.body as {user: {id: string}}).user.id},
  })
})

test.each([
  ['cancelled', {choice: 'deny'}],
  [
    'given the address of an account with a password',
    {choice: 'allow', account: 'anna@example.com'},
  ],
])('a sign-in that is %s returns an error and no code', (_case, answer) => {
  const device = createTestService()
  const address = signInAt(device, googleAddress(device.fingerprint), answer) as URL
  expect(address.searchParams.get('error')).toBeTruthy()
  expect(codeOf(address)).toBeNull()
})

test('the sign-in page sends its result only to the app, whichever page opened it', () => {
  const device = createTestService({
    origin: 'http://localhost:4010',
    webOrigin: 'http://localhost:4011',
  })
  const url = googleAddress(device.fingerprint)
  const {headers} = device.call('POST', '/provider-sign-in', {
    url,
    choice: 'allow',
    account: 'vera@gmail.test',
  })
  const hosts = {host: 'evil.example:4010'}
  const page = String(device.call('GET', headers!.location!, undefined, hosts).body)
  const target = /postMessage\(.*, (.*)\)/.exec(page)?.[1]
  expect(target).toBe('"http://localhost:4011"')
})

test('no code is sent to a foreign address', () => {
  const device = createTestService()
  const url = googleAddress(device.fingerprint, 'https://evil.example/')
  expect(signInAt(device, url, {choice: 'allow', account: 'vera@gmail.test'})).toMatchObject({
    status: 400,
  })
  expect(
    device.call('GET', '/auth/login/telegram/oidc/start?redirectUri=javascript:alert(1)').status,
  ).toBe(400)
})

test('Telegram can be linked to the account and then signs in to it', () => {
  const device = createTestService()
  const start = (path: string, redirectUri: string) =>
    device.request<{authorizationUrl: string}>(
      'GET',
      `${path}?redirectUri=${encodeURIComponent(redirectUri)}`,
    ).authorizationUrl
  const back = `${CALLBACK}?telegramLink=callback`
  const answer = {choice: 'allow', account: 'anna_s'}
  const linked = signInAt(
    device,
    start('/auth/link/telegram/oidc/start', back),
    answer,
    true,
  ) as URL
  expect(linked.href).toBe(back)

  const url = start('/auth/login/telegram/oidc/start', CALLBACK)
  expect(new URL(url).protocol).toBe('https:')
  const code = codeOf(signInAt(device, url, answer))
  expect(device.call('POST', '/auth/exchange', {code}).body).toMatchObject({
    user: {id: device.userId},
  })
})
