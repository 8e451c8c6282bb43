import {createTestService} from '../testing'

const START = Date.parse('2026-03-02T09:00:00Z')

function testService() {
  const clock = {now: START}
  return {clock, ...createTestService({now: () => clock.now})}
}

const bearer = (token: string) => ({authorization: `Bearer ${token}`})

test('an address must be confirmed first, and its link works once', () => {
  const {call, control} = testService()
  const password = 'another password 2'
  const email = 'Boris@Example.com'
  expect(call('POST', '/auth/register/email', {email, password}).status).toBe(201)
  const login = () => call('POST', '/auth/login/email', {email, password})
  expect(login()).toMatchObject({status: 401, body: {message: expect.stringMatching(/verified/)}})

  const [mail] = control.mails({to: 'boris@example.com'})
  const token = new URL(mail!.link!).searchParams.get('token')
  const confirm = () => call('POST', '/auth/confirm/email', {token})
  expect(confirm()).toMatchObject({status: 200, body: {user: {email: 'boris@example.com'}}})
  expect(confirm()).toMatchObject({status: 409, body: {message: expect.stringMatching(/already/)}})
  expect(login().status).toBe(200)
  expect(call('POST', '/auth/login/email', {email, password: 'wrong'}).status).toBe(401)
})

describe('an unconfirmed address that a stranger registers, too', () => {
  const email = 'boris@example.com'
  const own = 'of its owner 1'
  const foreign = 'of a stranger 2'

  test.each([
    ['the link of the owner’s registration, on another device', 0, 'laptop', own],
    ['the link that came last, on the owner’s device', 1, 'phone', own],
    ['a new link that the owner asks for', 2, 'laptop', own],
    ['the stranger’s link, on a third device', 1, 'laptop', foreign],
  ])('%s', (_way, link, fingerprint, password) => {
    const {call, control} = testService()
    const on = (device: string) => ({'x-fingerprint': device})
    const post = (path: string, body: object, device: string) =>
      call('POST', `/auth/${path}`, {email, ...body}, on(device))
    post('register/email', {password: own, name: 'Boris'}, 'phone')
    post('register/email', {password: foreign, name: 'X'}, 'elsewhere')
    post('resend-email-verification', {}, 'phone')
    const tokens = control
      .mails({to: email})
      .map(mail => new URL(mail.link!).searchParams.get('token'))
    const confirmed = post('confirm/email', {token: tokens[link]}, fingerprint)
    expect(confirmed).toMatchObject({
      status: 200,
      body: {user: {email, name: password === own ? 'Boris' : 'X'}},
    })
    for (const tried of [own, foreign])
      expect(post('login/email', {password: tried}, 'anywhere').status).toBe(
        tried === password ? 200 : 401,
      )
    for (const token of tokens) expect(post('confirm/email', {token}, 'elsewhere').status).toBe(409)
  })
})

describe('a device session', () => {
  const refreshWith = (
    {call}: Pick<ReturnType<typeof testService>, 'call'>,
    deviceSessionToken: string,
    headers?: Record<string, string>,
  ) => call('POST', '/auth/session/refresh', {deviceSessionToken}, headers)
  const tokensOf = (reply: {body?: unknown}) =>
    reply.body as {accessToken: string; deviceSessionToken: string}

  test('refreshing returns new tokens; the old ones end when the new ones are first used', () => {
    const device = testService()
    const old = device.deviceSessionToken
    // The first reply was lost, so the device refreshes again with the old token.
    expect(refreshWith(device, old).status).toBe(200)
    const fresh = tokensOf(refreshWith(device, old))
    expect(device.call('GET', '/users/me', undefined, bearer(fresh.accessToken)).status).toBe(200)
    expect(refreshWith(device, old).status).toBe(401)
    expect(refreshWith(device, fresh.deviceSessionToken).status).toBe(200)
  })

  test('can’t be used on another device', () => {
    const device = testService()
    const foreign = {'x-fingerprint': 'another device'}
    expect(refreshWith(device, device.deviceSessionToken, foreign).status).toBe(401)
    expect(refreshWith(device, device.deviceSessionToken).status).toBe(200)
  })

  test('ends on logout, together with its access tokens and its connection', () => {
    const {call, service, accessToken, fingerprint, deviceSessionToken} = testService()
    const onEnd = jest.fn()
    service.connect({accessToken, fingerprint}, jest.fn(), onEnd)
    expect(call('POST', '/auth/logout').status).toBe(204)
    expect(call('GET', '/users/me').status).toBe(401)
    expect(refreshWith({call}, deviceSessionToken).status).toBe(401)
    expect(onEnd).toHaveBeenCalledTimes(1)
    expect(() => service.connect({accessToken, fingerprint}, jest.fn())).toThrow(/ended/)
  })

  test('needs a new access token after the old one has expired', () => {
    const device = testService()
    device.clock.now += 16 * 60_000
    expect(device.call('GET', '/users/me').status).toBe(401)
    const {accessToken} = tokensOf(refreshWith(device, device.deviceSessionToken))
    expect(device.call('GET', '/users/me', undefined, bearer(accessToken)).status).toBe(200)
  })

  test.each([
    ['a changed account', {sub: 'somebody else'}],
    ['a later end', {exp: START}],
  ])('refuses an access token with %s', (_change, claims) => {
    const {call, accessToken} = testService()
    const [header, content, signature] = accessToken.split('.')
    const forged = {...JSON.parse(Buffer.from(content!, 'base64url').toString()), ...claims}
    const token = `${header}.${Buffer.from(JSON.stringify(forged)).toString('base64url')}.${signature}`
    expect(call('GET', '/users/me', undefined, bearer(token)).status).toBe(401)
  })
})

test('the AI choice is absent until the user has chosen; settings are merged one by one', () => {
  const {request} = testService()
  expect(request('GET', '/users/me')).not.toHaveProperty('aiProcessingEnabled')
  expect(request('PATCH', '/users/me', {aiProcessingEnabled: false}).aiProcessingEnabled).toBe(
    false,
  )
  request('PATCH', '/user-settings', {pwaSettings: {mobile: {enabled: true}}})
  expect(
    request('PATCH', '/user-settings', {lang: 'en', pwaSettings: {tasks: null}}),
  ).toMatchObject({
    lang: 'en',
    timeFormat: '24h',
    notificationsEnabled: true,
    pwaSettings: {tasks: null},
  })
  expect(request('GET', '/user-settings').pwaSettings).toEqual({tasks: null})
})

test('first-entry choices are stored per device, the training choice per account', () => {
  const phone = testService()
  const tablet = phone.signIn(phone.email, 'tablet')
  const choose = (step: string, status: string) =>
    phone.request('PATCH', '/onboarding/first-entry', {version: 1, step, status})
  choose('notifications', 'denied')
  choose('training', 'show')
  expect(tablet.request('GET', '/users/me').firstEntryOnboarding).toMatchObject({
    training: 'show',
    device: {notifications: 'pending'},
  })
  expect(
    phone.call('PATCH', '/onboarding/first-entry', {step: 'biometrics', status: 'denied'}).status,
  ).toBe(400)
})

test('notifications are counted, marked as read and pushed to the devices of their account only', () => {
  const {control, email, request, service, signIn} = testService()
  const other = signIn('boris@example.com')
  const events: unknown[] = []
  const listen = (name: string, {accessToken, fingerprint}: typeof other) =>
    service.connect({accessToken, fingerprint}, (event, payload) => {
      events.push([name, event, (payload as {unreadCount: number}).unreadCount])
    })
  listen('boris', other)
  listen('anna', signIn(email, 'tablet'))

  const notification = {type: 'system', title: 'Обновление', message: 'Готово'}
  const first = control.notify({account: email, ...notification})
  control.notify({account: email, ...notification})
  expect(other.call('POST', `/notifications/read/${first.id as string}`).status).toBe(204)
  expect(request('GET', '/notifications?page=2&limit=1')).toMatchObject({
    notifications: [{id: first.id, isRead: false}],
    total: 2,
    unreadCount: 2,
    page: 2,
  })
  events.length = 0
  request('POST', `/notifications/read/${first.id as string}`)
  request('POST', '/notifications/read-all')
  expect(events).toEqual([
    ['anna', 'notifications:read', 1],
    ['anna', 'notifications:read-all', 0],
  ])
  expect(other.request('GET', '/notifications')).toMatchObject({notifications: [], total: 0})
})
