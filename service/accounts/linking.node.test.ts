import {createTestService} from '../testing'

const confirmation = {confirmation: 'DELETE_DATA'}

interface Profile {
  email: string
  authProviders: {provider: string; providerUserId: string}[]
  avatarUrl: string | null
}

function setUp() {
  const anna = createTestService()
  const profile = () => anna.request<Profile>('GET', '/users/me')
  const linkedProviders = () => profile().authProviders.map(({provider}) => provider)
  return {...anna, profile, linkedProviders}
}

test('a link started by somebody else shows the account and asks for confirmation', () => {
  const anna = setUp()
  const stranger = {authorization: '', 'accept-language': 'en'}
  const redirectUri = 'tandeomobile://auth-callback'
  const signInWithGoogle = () => {
    const {url} = anna.request<{url: string}>('POST', '/auth/link/google/start', {redirectUri})
    const answer = {url, account: 'boris@gmail.com', choice: 'allow'}
    return anna.call('POST', '/provider-sign-in', answer, stranger).headers!.location!
  }
  const callback = signInWithGoogle()
  const page = anna.call('GET', callback, undefined, stranger).body
  expect(page).toContain(`Tandeo account ${anna.email}`)
  expect(anna.call('POST', callback, {choice: 'deny'}, stranger).body).toContain('?error=')
  expect(anna.call('POST', callback, {choice: 'allow'}, stranger).status).toBe(400)
  expect(anna.linkedProviders()).toEqual(['email'])
  anna.call('POST', signInWithGoogle(), {choice: 'allow'}, stranger)
  expect(anna.linkedProviders()).toEqual(['email', 'google'])

  const path = `/google-calendar/auth-url?redirectUri=${encodeURIComponent(redirectUri)}`
  const {pathname, search} = new URL(anna.request<{url: string}>('GET', path).url)
  const calendarPage = anna.call('GET', pathname + search, undefined, stranger).body
  expect(calendarPage).toContain(`Tandeo account ${anna.email}`)
})

test('Google can be linked, and the last sign-in method can’t be unlinked', () => {
  const anna = setUp()
  expect(anna.call('DELETE', '/auth/link/email').status).toBe(409)
  const redirectUri = 'tandeomobile://auth-callback'
  const {url} = anna.request<{url: string}>('POST', '/auth/link/google/start', {redirectUri})
  const answer = anna.call('POST', '/provider-sign-in', {
    url,
    account: 'anna@gmail.com',
    choice: 'allow',
  })
  const confirmation = {choice: 'allow'}
  const callbackPage = anna.call('POST', answer.headers!.location!, confirmation, {
    authorization: '',
  })
  expect(callbackPage.body).toContain(redirectUri)
  expect(anna.linkedProviders()).toEqual(['email', 'google'])
  anna.request('DELETE', '/auth/link/email')
  expect(anna.linkedProviders()).toEqual(['google'])
  const login = {email: anna.email, password: anna.password}
  expect(anna.call('POST', '/auth/login/email', login).status).toBe(401)
})

test('a new email and password work only after the mail’s link was followed', () => {
  const anna = setUp()
  anna.signIn('taken@example.com')
  const link = (email: string) =>
    anna.call('POST', '/auth/link/email', {email, password: 'new password'}).status
  expect(link('taken@example.com')).toBe(409)
  expect(link('new@example.com')).toBe(204)
  const logIn = () =>
    anna.call('POST', '/auth/login/email', {email: 'new@example.com', password: 'new password'})
  expect(logIn().status).toBe(401)
  const mail = anna.control.mails({to: 'new@example.com'}).at(-1)!
  const token = new URL(mail.link!).searchParams.get('token')
  // The address may have been mistyped and belong to somebody else.
  const elsewhere = {authorization: '', 'x-fingerprint': 'elsewhere'}
  const confirmed = anna.call('POST', '/auth/confirm/email', {token}, elsewhere)
  expect(confirmed).toMatchObject({status: 409, body: {message: expect.stringMatching(/already/)}})
  expect(logIn().status).toBe(200)
  expect(anna.profile()).toMatchObject({
    email: 'new@example.com',
    authProviders: [{provider: 'email', providerUserId: 'new@example.com'}],
  })
})

test('the link to the Telegram bot works once', () => {
  const anna = setUp()
  const {url} = anna.request<{url: string}>('POST', '/telegram/link')
  const start = new URL(url).searchParams.get('start')
  const pressStart = () => anna.call('POST', '/telegram-bot', {start}, {authorization: ''}).status
  expect([pressStart(), pressStart()]).toEqual([200, 400])
  expect(anna.request('GET', '/user-settings')).toMatchObject({botStatus: 'linked'})
  expect(anna.linkedProviders()).toEqual(['email', 'telegram-bot'])
  anna.request('DELETE', '/auth/link/telegram-bot')
  expect(anna.request('GET', '/user-settings')).toMatchObject({botStatus: 'none'})
  expect(anna.linkedProviders()).toEqual(['email'])
})

test('an uploaded avatar gets a media URL and survives deleting the data', () => {
  const anna = setUp()
  const uploadAvatar = (type: string, size: number) =>
    anna.service.handle({
      method: 'POST',
      path: '/users/me/avatar',
      query: new URLSearchParams(),
      headers: {authorization: `Bearer ${anna.accessToken}`},
      body: {file: {name: 'me', type, bytes: new Uint8Array(size)}},
    }).status
  expect([uploadAvatar('image/gif', 9), uploadAvatar('image/png', 5 * 1024 ** 2 + 1)]).toEqual([
    415, 413,
  ])
  expect(uploadAvatar('image/png', 9)).toBe(200)
  expect(anna.profile().avatarUrl).toMatch(/^http.*\/media\//)
  anna.request('DELETE', '/account/data', confirmation)
  const path = new URL(anna.profile().avatarUrl!).pathname
  expect(anna.call('GET', path).status).toBe(200)
})

test('deleting the data removes it from every device, except shared records; the account remains', () => {
  const anna = setUp()
  const tablet = anna.signIn(anna.email, 'tablet')
  const friend = anna.signIn('friend@example.com')
  const events: {event: string; payload: unknown}[] = []
  anna.service.connect(tablet, (event, payload) => events.push({event, payload}))
  anna.request('PATCH', '/user-settings', {timeFormat: '12h'})
  const {id} = anna.request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
  const invitation = {email: 'friend@example.com', role: 'editor'}
  anna.request('POST', `/workspace-sharing/access/${id}/invites`, invitation)
  const {link} = anna.control.mails({to: 'friend@example.com'}).at(-1)!
  const token = new URL(link!).pathname.split('/').at(-1)
  friend.request('POST', `/workspace-sharing/invites/${token}/accept`)
  for (const [taskId, workspaceId] of [
    ['own', null],
    ['shared', id],
  ]) {
    anna.request('PUT', `/tasks/${taskId}`, {title: taskId, workspaceId, updatedAt: null})
  }

  expect(anna.call('DELETE', '/account/data').status).toBe(400)
  events.length = 0
  anna.request('DELETE', '/account/data', confirmation)
  expect(anna.request('GET', '/tasks')).toEqual([])
  expect(anna.request('GET', '/workspaces')).toEqual([])
  expect(friend.request('GET', '/tasks')).toMatchObject([{id: 'shared'}])
  expect(anna.request('GET', '/user-settings')).toMatchObject({timeFormat: '12h'})
  expect(JSON.stringify(events)).toContain('"entityId":"own","eventType":"task.deleted"')
})
