import {gunzipSync} from 'node:zlib'
import {createHttpApp} from './http'
import {createTestService} from './testing'

test('long replies are compressed if the client accepts gzip, short ones never', async () => {
  const {service, request, accessToken, fingerprint} = createTestService()
  const notes = [3, 40_000].map(length => ({id: `n${length}`, text: 'Sails '.repeat(length)}))
  for (const {id, text} of notes) request('PUT', `/notes/${id}`, {title: id, text, updatedAt: null})
  const app = createHttpApp(service)
  const read = (id: string, encoding: string) => {
    const headers = {
      authorization: `Bearer ${accessToken}`,
      'x-fingerprint': fingerprint,
      'accept-encoding': encoding,
    }
    return app.fetch(new Request(`http://service.test/notes/${id}`, {headers}))
  }
  const long = await read('n40000', 'gzip, br')
  expect(long.headers.get('content-encoding')).toBe('gzip')
  const body = gunzipSync(Buffer.from(await long.arrayBuffer())).toString()
  expect(JSON.parse(body)).toMatchObject({title: 'n40000'})
  expect(await (await read('n40000', 'br')).json()).toMatchObject({title: 'n40000'})
  expect((await read('n3', 'gzip')).headers.has('content-encoding')).toBe(false)
})
