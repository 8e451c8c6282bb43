import {renderHook} from '@testing-library/react-native'
import type {ApiFetch} from './types'
import {useTimedFetch} from './useTimedFetch'

const apiFetch: ApiFetch = (_path, options) =>
  new Promise((_resolve, reject) => {
    options?.signal?.addEventListener('abort', () => reject(new Error('aborted')))
  })
jest.mock('./AuthProvider', () => ({useAuth: () => ({apiFetch})}))

test('a request without an answer ends after a minute, an upload takes its time', async () => {
  jest.useFakeTimers()
  const {result} = await renderHook(() => useTimedFetch())
  const ended: string[] = []
  const ask = (name: string, body: string | FormData) =>
    result.current('/x', {method: 'POST', body}).catch(() => ended.push(name))
  void ask('invitation', '{}')
  void ask('picture', new FormData())
  await jest.advanceTimersByTimeAsync(59_000)
  expect(ended).toEqual([])
  await jest.advanceTimersByTimeAsync(600_000)
  expect(ended).toEqual(['invitation'])
})
