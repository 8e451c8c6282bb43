import {enforceTimeout} from '@/auth/api/timeout'
import {transcribeExistingNoteVideo} from './uploads'

afterEach(() => jest.useRealTimers())

test.each([
  ['is returned after nine minutes', 9, {transcript: 'Hello', duration: 3600}],
  ['times out after ten minutes', 11, 'NoteVideoTimeoutError'],
])('the transcript of a long video %s', async (_outcome, minutes, expected) => {
  jest.useFakeTimers()
  const apiFetch = enforceTimeout(
    (_path, options) =>
      new Promise((resolve, reject) => {
        options?.signal?.addEventListener('abort', () => reject(new Error('aborted')))
        setTimeout(() => resolve({transcript: ' Hello ', duration: 3600}), minutes * 60_000)
      }),
  )
  const result = transcribeExistingNoteVideo({apiFetch, id: 'v1', url: 'https://x.test/v1'}).catch(
    (error: Error) => error.name,
  )
  await jest.advanceTimersByTimeAsync(minutes * 60_000)
  expect(await result).toEqual(expected)
})
