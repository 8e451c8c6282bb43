import fc from 'fast-check'
import {i18n} from '@/i18n/i18n'
import {createTestService} from '../../../service/testing'
import {createSessionDevice} from '../../../testing/sessionDevice'
import {buildClientContextHeaders} from './clientHeaders'
import {
  ApiError,
  getUserFacingMessage,
  getApiErrorCode,
  normalizeApiUrl,
  parseApiResponse,
  UserFacingError,
} from './errors'
import {getDevServerHost, resolveNativeDevApiUrl, validateNativeApiUrl} from './origin'
import {combineAbortSignals} from './request'

describe('parseApiResponse', () => {
  test.each([
    ['', undefined],
    ['null', null],
    ['"text"', 'text'],
    ['plain text', 'plain text'],
    ['  ', '  '],
  ])('a successful response with the body %j', async (body, value) => {
    expect(await parseApiResponse(new Response(body))).toEqual(value)
  })

  test.each([
    ['truncated JSON', 'application/json; charset=utf-8', '[{"id":"a"},{"i'],
    [
      'an HTML page with another content type',
      'application/octet-stream',
      ' <!DOCTYPE html><p>Room?</p>',
    ],
  ])('%s is rejected like a lost connection', async (_situation, type, body) => {
    const response = new Response(body, {headers: {'content-type': type}})
    await expect(parseApiResponse(response)).rejects.toThrow(TypeError)
  })

  test.each([
    ['an empty body', 500, '', 'HTTP 500', undefined, null],
    ['a message and a code', 400, '{"message":"No","code":" A "}', 'No', expect.any(Object), 'A'],
    ['no message', 400, '{"code":7}', '{"code":7}', {code: 7}, null],
    ['a message that isn’t a string', 400, '{"message":42}', '42', {message: 42}, null],
    ['an HTML body', 502, '<p>Bad</p>', '<p>Bad</p>', '<p>Bad</p>', null],
    ['an array as its body', 422, '["code"]', '["code"]', ['code'], null],
  ])('an error response with %s', async (_situation, status, body, message, payload, code) => {
    const error: unknown = await parseApiResponse(new Response(body, {status})).catch(
      (failure: unknown) => failure,
    )
    expect(error).toBeInstanceOf(ApiError)
    expect(error).toMatchObject({name: 'ApiError', status, message})
    expect((error as ApiError).payload).toEqual(payload)
    expect(getApiErrorCode(error)).toBe(code)
  })
})

test.each([
  ['an error with a text for users', new UserFacingError('Нет места'), 'Нет места'],
  [
    'a message from the service',
    new ApiError(409, '', {message: 'Проект уже закрыт'}),
    'Проект уже закрыт',
  ],
  [
    'a message in another language',
    new ApiError(409, '', {message: 'The project is closed'}),
    null,
  ],
  ['the name of an HTTP status', new ApiError(403, '', {message: 'Forbidden'}), null],
  ['an error code', new ApiError(403, '', {message: 'ЗАПРЕЩЕНО_13'}), null],
  ['an internal error of the service', new ApiError(500, '', {message: 'Сбой в строке 7'}), null],
  [
    'a 503 with a code and a message',
    new ApiError(503, '', {message: 'До 9:00 закрыто', code: 'X'}),
    'До 9:00 закрыто',
  ],
  ['an HTML page from a proxy', new ApiError(502, '<html>', '<html>'), null],
  ['an exception', new TypeError('Не удалось прочитать undefined'), null],
])('error text in Russian: %s', (_situation, error, text) => {
  i18n.setLanguage('ru')
  expect(getUserFacingMessage(error, 'Попробуйте ещё раз')).toBe(text ?? 'Попробуйте ещё раз')
})

test('the name of an HTTP status is not shown in English either', () => {
  i18n.setLanguage('en')
  const textOf = (message: string) =>
    getUserFacingMessage(new ApiError(429, '', {message}), 'Try again')
  expect(textOf('Too Many Requests')).toBe('Try again')
  expect(textOf('Too many requests for today')).toBe('Too many requests for today')
})

describe('the API URL', () => {
  test.each([
    ['', 'is required for a native release build'],
    ['api.example.com', 'must be a valid absolute URL'],
    ['http://api.example.com', 'must use HTTPS for a native release build'],
    ['https://10.1.2.3', 'must use a public host'],
    ['https://172.20.0.1', 'must use a public host'],
    ['https://printer.local', 'must use a public host'],
    ['https://[::1]:4010', 'must use a public host'],
  ])('%j is rejected in a release build', (value, message) => {
    expect(() => validateNativeApiUrl({value, isNativeRelease: true})).toThrow(message)
  })

  test('a public URL is accepted, and a development build accepts any', () => {
    const accepted = ' https://172.32.0.1/v1/ '
    expect(validateNativeApiUrl({value: accepted, isNativeRelease: true})).toBe(accepted.trim())
    expect(validateNativeApiUrl({value: '', isNativeRelease: false})).toBe('')
    expect(normalizeApiUrl(' https://a.example/b/// ')).toBe('https://a.example/b')
  })

  test('on a phone, localhost is replaced by the development server’s host', () => {
    const host = () => getDevServerHost([null, 'localhost:8081', '192.168.0.7:8081'])
    expect(resolveNativeDevApiUrl('http://localhost:4010/', host)).toBe('http://192.168.0.7:4010')
    expect(resolveNativeDevApiUrl('https://api.example.com/v1/', host)).toBe(
      'https://api.example.com/v1',
    )
  })
})

test('a value that isn’t valid in a header is left out', () => {
  const headers = (osVersion: string) => buildClientContextHeaders({osVersion})['X-OS-Version']
  expect(['14', '13.1.2', '12beta', 'Tiramisu'].map(headers)).toEqual([
    '14.0',
    '13.1',
    '12.0',
    undefined,
  ])
  expect(
    buildClientContextHeaders({
      fingerprint: 'f'.repeat(129),
      appVersion: 'v'.repeat(64),
      deviceModel: 'Pixel\n8',
      locale: ' ru ',
    }),
  ).toEqual({'X-App-Version': 'v'.repeat(64), 'X-Locale': 'ru'})
})

test('a combined signal aborts with any of its signals until it is disposed', () => {
  const first = new AbortController()
  const second = new AbortController()
  const live = combineAbortSignals([first.signal, undefined, second.signal])
  const disposed = combineAbortSignals([first.signal, second.signal])
  disposed.dispose()
  second.abort()
  expect(live.signal.aborted).toBe(true)
  expect(disposed.signal.aborted).toBe(false)
  expect(combineAbortSignals([first.signal, second.signal]).signal.aborted).toBe(true)
})

test('credentials and device headers are sent only to the API’s origin', async () => {
  const {service, email, password} = createTestService()
  const sent: {url: string; headers: Headers}[] = []
  const device = createSessionDevice(service)
  const session = await device.start()
  await session.get().loginWithEmail(email, password)
  device.platform.request = async (input, init) => {
    sent.push({url: input as string, headers: new Headers(init?.headers)})
    return new Response()
  }

  const isOurs = (text: string) => {
    const url = URL.parse(text)
    return url?.origin === 'http://service.test' && url.username === '' && url.password === ''
  }
  const secretHeaders = ['authorization', 'x-fingerprint', 'x-device-model', 'x-locale']
  const address = fc
    .tuple(
      fc.constantFrom('http:', 'https:', 'HTTP:', '', 'javascript:'),
      fc.constantFrom('//', '\\\\', '/', '', '///', '/\\'),
      fc.constantFrom('', 'user@', 'service.test@', 'service.test:pass@', 'service.test\\@'),
      fc.constantFrom('service.test', 'SERVICE.test', 'service.test.evil.example', 'evil.example'),
      fc.constantFrom('', ':80', ':8080', '.', ':'),
      fc.constantFrom('', '/', '/users/me', '?a=http://service.test/', '#x', '@evil.example'),
    )
    .map(parts => parts.join(''))
  await fc.assert(
    fc.asyncProperty(address, async path => {
      sent.length = 0
      await session.get().apiFetch(path)
      const [{url, headers} = {url: '', headers: new Headers()}] = sent
      const present = secretHeaders.filter(name => headers.has(name))
      expect({url, present}).toEqual({
        url,
        present: isOurs(url) ? expect.arrayContaining(['authorization', 'x-fingerprint']) : [],
      })
    }),
    {numRuns: 5_000},
  )
})
