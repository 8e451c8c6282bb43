import {createHttpApp} from './http'
import {createTestService} from './testing'

function setUp() {
  const {service, accessToken, fingerprint} = createTestService()
  const app = createHttpApp(service)
  const ask = (path: string, init: RequestInit = {}) =>
    Promise.resolve(app.fetch(new Request(`http://service.test${path}`, init)))
  const upload = (
    path: string,
    type: string,
    headers: Record<string, string> = {},
    content: string | Uint8Array<ArrayBuffer> = '0123456789',
  ) => {
    const body = new FormData()
    body.append('file', new File([content], 'a', {type}))
    const own = {authorization: `Bearer ${accessToken}`, 'x-fingerprint': fingerprint}
    return ask(path, {method: 'POST', body, headers: {...own, ...headers}})
  }
  return {ask, upload}
}

test('a file can be downloaded whole or in ranges by whoever knows its URL', async () => {
  const {ask, upload} = setUp()
  const {audioUrl} = (await (await upload('/notes/audio', 'audio/mpeg;codecs=mp3')).json()) as {
    audioUrl: string
  }
  const get = (range?: string) => ask(audioUrl, {headers: range ? {range} : {}})
  expect(Object.fromEntries((await get()).headers)).toMatchObject({
    'content-type': 'audio/mpeg',
    'content-security-policy': 'sandbox',
  })
  const pieces = [undefined, 'bytes=2-4', 'bytes=-3', 'bytes=8-'].map(async range =>
    (await get(range)).text(),
  )
  expect(await Promise.all(pieces)).toEqual(['0123456789', '234', '789', '89'])
  expect((await get('bytes=2-4')).headers.get('content-range')).toBe('bytes 2-4/10')
  expect((await get('bytes=10-')).status).toBe(416)
})

test('a video stored in several chunks is returned unchanged, from any offset', async () => {
  const {ask, upload} = setUp()
  const film = new Uint8Array(5_000_000).map((_, index) => index % 251)
  const {videoUrl} = (await (await upload('/video', 'video/webm', {}, film)).json()) as {
    videoUrl: string
  }
  const get = async (range?: string) =>
    new Uint8Array(await (await ask(videoUrl, {headers: range ? {range} : {}})).arrayBuffer())
  expect(Buffer.compare(await get(), film)).toBe(0)
  expect(await get('bytes=2097150-2097155')).toEqual(film.slice(2_097_150, 2_097_156))
})

test('the editor page may upload an image and nothing else', async () => {
  const {ask, upload} = setUp()
  const origin = 'null'
  const allowed = (reply: Response) => reply.headers.get('access-control-allow-origin')
  expect(allowed(await upload('/notes/image', 'image/png', {origin}))).toBe('null')
  expect(allowed(await ask('/notes', {headers: {origin}}))).toBeNull()
})

test.each(['text/html', 'image/svg+xml', 'audio/mpeg', 'image/x, text/html'])(
  '"%s" is refused as an image',
  async type => {
    expect((await setUp().upload('/notes/image', type)).status).toBe(415)
  },
)
