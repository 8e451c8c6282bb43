import {createVirtualClock} from '../../../testing/virtualClock'
import type {ApiFetch} from '../types'
import {enforceTimeout, withTimeout} from './timeout'

test('a request without a reply times out, an upload does not', async () => {
  const clock = createVirtualClock()
  const silent: ApiFetch = (_path, options) =>
    new Promise((_resolve, reject) => {
      options?.signal?.addEventListener('abort', () => reject(new Error('aborted')))
    })
  const apiFetch = enforceTimeout(silent, clock)
  const ended: string[] = []
  const send = (name: string, fetchWith: ApiFetch, options = {}) =>
    void fetchWith('/x', options).catch(() => ended.push(name))
  send('AI', apiFetch)
  send('form', withTimeout(apiFetch))
  send('verification', withTimeout(apiFetch), {timeoutMs: 10_000})
  send('upload', apiFetch, {method: 'POST', body: new FormData()})
  await clock.advance(10_000)
  expect(ended).toEqual(['verification'])
  await clock.advance(50_000)
  expect(ended).toEqual(['verification', 'form'])
  await clock.advance(3_600_000)
  expect(ended).toEqual(['verification', 'form', 'AI'])
})
