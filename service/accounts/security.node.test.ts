import {createHttpApp} from '../http'
import {createTestService} from '../testing'

const PASSWORD = 'another password 2'

test('a user can end the sessions of their own devices only', () => {
  const phone = createTestService()
  const tablet = phone.signIn(phone.email, 'tablet')
  const stranger = phone.signIn('boris@example.com')
  const sessions = phone.request<{id: string; isCurrent: boolean}[]>('GET', '/auth/sessions')
  expect(sessions).toHaveLength(2)

  const {id} = sessions.find(({isCurrent}) => !isCurrent)!
  expect(stranger.call('DELETE', `/auth/sessions/${id}`).status).toBe(404)
  expect(tablet.call('GET', '/users/me').status).toBe(200)
  phone.request('DELETE', `/auth/sessions/${id}`)
  expect(tablet.call('GET', '/users/me').status).toBe(401)
  expect(phone.request('GET', '/auth/sessions')).toHaveLength(1)
})

test('two sessions in the same browser get different names', () => {
  const {service, request, email, password} = createTestService()
  const agent = 'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 Chrome/141.0 Safari/537.36'
  for (const fingerprint of ['a', 'b'])
    service.handle({
      method: 'POST',
      path: '/auth/login/email',
      query: new URLSearchParams(),
      headers: {'user-agent': agent, 'x-device-model': 'Browser', 'x-fingerprint': fingerprint},
      body: {email, password},
    })
  const names = request<{deviceName: string}[]>('GET', '/auth/sessions').map(
    ({deviceName}) => deviceName,
  )
  expect(names.toSorted()).toEqual(['', 'Chrome, Linux', 'Chrome, Linux (2)'])
})

const profileRequest = (token: string) => ({
  method: 'GET',
  path: '/users/me',
  query: new URLSearchParams(),
  headers: {authorization: `Bearer ${token}`},
  body: undefined,
})

test('the reset link changes the password once and ends every session', () => {
  const {call, control, email, ...device} = createTestService()
  expect(call('POST', '/auth/password-reset/request', {email: 'nobody@example.com'}).status).toBe(
    204,
  )
  call('POST', '/auth/password-reset/request', {email})
  const [mail] = control.mails({to: email}).slice(-1)
  const token = new URL(mail!.link!).searchParams.get('token')
  const change = (password: string) => call('POST', '/auth/password-reset', {token, password})
  expect(change('short').status).toBe(400)
  expect(change(PASSWORD).status).toBe(200)
  expect(device.service.handle(profileRequest(device.accessToken)).status).toBe(401)
  expect(change('yet another 3').status).toBe(400)
  expect(call('POST', '/auth/login/email', {email, password: PASSWORD}).status).toBe(200)
})

test('a new password cancels pending links and resets', () => {
  const {call, control, email, request} = createTestService()
  const tokenTo = (address: string) =>
    new URL(control.mails({to: address}).at(-1)!.link!).searchParams.get('token')
  request('POST', '/auth/link/email', {email: 'thief@example.com', password: PASSWORD})
  call('POST', '/auth/password-reset/request', {email})
  const earlier = tokenTo(email)
  call('POST', '/auth/password-reset/request', {email})
  const change = (token: string | null) =>
    call('POST', '/auth/password-reset', {token, password: PASSWORD}).status
  expect([change(tokenTo(email)), change(earlier)]).toEqual([200, 400])
  const token = tokenTo('thief@example.com')
  expect(call('POST', '/auth/confirm/email', {token}).status).toBe(404)
  expect(call('POST', '/auth/login/email', {email, password: PASSWORD}).status).toBe(200)
})

test('too many wrong passwords block sign-in for a while', () => {
  let now = Date.parse('2026-03-10T08:00:00.000Z')
  const {call, email, password} = createTestService({now: () => now})
  const logInWith = (given: string) =>
    call('POST', '/auth/login/email', {email, password: given}).status
  for (let left = 40; left > 0 && logInWith('wrong') === 401; left -= 1);
  expect(logInWith(password)).toBe(429)
  now += 16 * 60_000
  expect(logInWith(password)).toBe(200)
})

test('wrong passwords from elsewhere don’t block a known device', () => {
  const {call, email, password} = createTestService()
  const logInWith = (given: string, headers?: Record<string, string>) =>
    call('POST', '/auth/login/email', {email, password: given}, headers).status
  const stranger = {'x-fingerprint': 'stranger'}
  for (let left = 40; left > 0; left -= 1) logInWith('wrong', stranger)
  expect(logInWith(password, stranger)).toBe(429)
  expect(logInWith(password)).toBe(200)
})

test.each([
  ['http://localhost:4011', 'http://localhost:4011'],
  ['http://evil.example', null],
])('CORS for a page of %s allows %s', async (origin, allowed) => {
  const {service} = createTestService()
  const url = 'http://evil.example/users/me'
  const response = await createHttpApp(service).fetch(new Request(url, {headers: {origin}}))
  expect(response.headers.get('access-control-allow-origin')).toBe(allowed)
})

test('a failed sign-in takes as long for an unknown address as for a known one', () => {
  const {call, email} = createTestService({hasCheapPasswordHashes: false})
  // The least of several tries, since other work on the machine only adds to the time.
  const cpuTimeFor = (address: string) => {
    const times = Array.from({length: 5}, () => {
      const before = process.cpuUsage()
      call('POST', '/auth/login/email', {email: address, password: 'wrong'})
      return process.cpuUsage(before).user
    })
    return Math.min(...times)
  }
  expect(cpuTimeFor('nobody@example.com') / cpuTimeFor(email)).toBeCloseTo(1, 0)
})

test.each([
  ['a note', '/notes/organize', 1, true, 403],
  ['more than any note', '/notes/organize', 20, true, 413],
  ['a recording', '/notes/audio', 20, true, 415],
  ['a recording without end', '/notes/audio', 5000, true, 413],
  ['a recording of nobody’s', '/notes/audio', 20, false, 401],
  ['a stranger’s form', '/auth/login/email', 0.01, false, 401],
  ['more than any form', '/auth/login/email', 1, false, 413],
])('size limit of requests: %s', async (_content, path, megabytes, isSignedIn, status) => {
  const {service, accessToken} = createTestService()
  const request = new Request(`http://service.test${path}`, {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'content-length': String(megabytes * 1024 * 1024),
      ...(isSignedIn && {authorization: `Bearer ${accessToken}`}),
    },
    body: '{}',
  })
  expect((await createHttpApp(service).fetch(request)).status).toBe(status)
})
