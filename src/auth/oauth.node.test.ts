import {
  createOAuthAuthorizationUrl,
  getConfiguredOAuthProviders,
  getTelegramOidcAuthorizationUrl,
  getTelegramOidcLinkCallback,
  getTelegramOidcStartPath,
} from './oauth'
import {isPublicRoute, normalizePostAuthRedirect} from './postAuthRedirect'
import {authCallbackFromUrl} from './session/oauthSignIn'

test('the Google URL redirects to the API’s host and has a doubly encoded state', () => {
  const address = createOAuthAuthorizationUrl({
    apiUrl: 'https://api.example.com:8443/v1',
    fingerprint: 'device 1',
    provider: 'google',
  })
  expect(address).toContain('&scope=openid+email+profile&state=%257B%2522fingerprint%2522')
  const query = new URL(address).searchParams
  expect(query.get('redirect_uri')).toBe('https://api.example.com:8443/auth/login/google')
  expect(JSON.parse(decodeURIComponent(query.get('state')!))).toMatchObject({
    fingerprint: 'device 1',
    authTransport: 'bearer',
    responseMode: 'code',
    native: true,
    redirectUri: 'tandeomobile://auth-callback',
  })
})

test('a missing client ID or fingerprint throws', () => {
  const apiUrl = 'https://api.example.com'
  expect(getConfiguredOAuthProviders().map(({id}) => id)).toEqual(['google', 'telegram'])
  expect(() => createOAuthAuthorizationUrl({apiUrl, fingerprint: 'x', provider: 'apple'})).toThrow(
    'apple',
  )
  expect(() => createOAuthAuthorizationUrl({apiUrl, fingerprint: '', provider: 'google'})).toThrow(
    /Fingerprint/,
  )
})

test.each([
  ['http://telegram.example/a', null],
  [{authorizationUrl: '', url: 'https://Telegram.example'}, 'https://telegram.example/'],
  [undefined, null],
  [{authUrl: 7}, null],
])('the Telegram authorization URL of the reply %j is %j', (reply, address) => {
  expect(getTelegramOidcAuthorizationUrl(reply)).toBe(address)
})

test('Telegram start paths and link callbacks', () => {
  expect(getTelegramOidcStartPath('tandeomobile://auth-callback')).toBe(
    '/auth/login/telegram/oidc/start?redirectUri=tandeomobile%3A%2F%2Fauth-callback',
  )
  const link = 'tandeomobile://settings?telegramLink='
  expect(getTelegramOidcLinkCallback(`${link}callback&error=taken`)).toEqual({error: 'taken'})
  expect(getTelegramOidcLinkCallback(`${link}callback`)).toEqual({error: null})
  expect(getTelegramOidcLinkCallback(`${link}done`)).toBeNull()
})

test('tokens in the fragment of a callback URL stay encoded', () => {
  const address = 'tandeomobile://auth-callback#access_token=a%2Eb&device_session_token=d'
  expect(authCallbackFromUrl(address)).toEqual({
    code: null,
    token: 'a%2Eb',
    deviceSessionToken: 'd',
    error: null,
    isCallback: true,
  })
  expect(authCallbackFromUrl('tandeomobile://tasks?code=1').isCallback).toBe(false)
})

test('only paths inside the app are opened after a sign-in', () => {
  expect(normalizePostAuthRedirect(' /invite/a?b=c ')).toBe('/invite/a?b=c')
  for (const foreign of ['https://a.example', '//a.example', '/x?to=https://a.example', ''])
    expect(normalizePostAuthRedirect(foreign)).toBeNull()
  expect(['/book', '/invites/x', '/bookings', ''].map(isPublicRoute)).toEqual([
    true,
    true,
    false,
    false,
  ])
})
