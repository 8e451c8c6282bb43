import type {ApiFetch} from '../types'
import {ApiError} from './errors'
import {sendOnce} from './sendOnce'

const LOST = new TypeError('Failed to fetch')
const status = (code: number) => new ApiError(code, '', {})

/** A stub that returns `replies` in order for writes, and `record` for every read. */
function createService(replies: readonly unknown[], record: unknown = {}) {
  const keys: (string | null)[] = []
  const apiFetch: ApiFetch = async (_path, options) => {
    if (!options?.method) return record
    keys.push(new Headers(options.headers).get('Idempotency-Key'))
    const reply = replies[keys.length - 1]
    if (reply instanceof Error) throw reply
    return reply
  }
  return {keys, apiFetch}
}

test.each([
  ['POST', 'a lost reply', [LOST, 'done'], 'done'],
  ['POST', 'a gateway that can’t reach the service', [new ApiError(502, ''), 'done'], 'done'],
  ['POST', 'two lost replies', [LOST, LOST], LOST],
  ['POST', 'a rejection', [status(422)], status(422)],
  ['POST', 'a failure of the service', [status(500)], status(500)],
  ['POST', 'a retry that gets a 404', [LOST, status(404)], status(404)],
  ['DELETE', 'a retry that gets a 404', [LOST, status(404)], undefined],
  ['DELETE', 'a record that never existed', [status(404)], status(404)],
])('%s, %s', async (method, _situation, replies, result) => {
  const {apiFetch, keys} = createService(replies)
  const outcome = await sendOnce(apiFetch)('/a', {method}).catch((error: unknown) => error)
  expect(outcome).toEqual(result)
  expect(keys).toHaveLength(replies.length)
  expect(new Set(keys).size).toBe(1)
})

describe('a write whose result can be read', () => {
  const found = {isApplied: true}
  test.each([
    ['POST', 'a lost reply, applied', [LOST], found, found],
    ['POST', 'a lost reply, not applied', [LOST, 'done'], {isApplied: false}, 'done'],
    ['POST', 'a lost reply, and an invalid read', [LOST], null, LOST],
    ['POST', 'a failure of the service, applied', [status(500)], found, found],
    ['POST', 'a failure of the service', [status(500)], {isApplied: false}, status(500)],
    ['POST', 'a rejection isn’t verified', [status(403)], found, status(403)],
    ['POST', 'a missing record isn’t verified', [status(404)], found, status(404)],
    ['DELETE', 'a record that is already gone', [status(404)], found, found],
  ])('%s, %s', async (method, _situation, replies, record, result) => {
    const {apiFetch, keys} = createService(replies, record)
    const send = sendOnce(apiFetch, {
      async findResult(read) {
        const reply = (await read('/a')) as typeof found
        return reply.isApplied && reply
      },
    })
    expect(await send('/a', {method}).catch((error: unknown) => error)).toEqual(result)
    expect(keys).toHaveLength(replies.length)
  })
})

test('with unansweredWrites only the user retries a write, and a new write gets a new key', async () => {
  const {apiFetch, keys} = createService([LOST, 'done', 'done'])
  const send = sendOnce(apiFetch, {unansweredWrites: new Map()})
  const write = {method: 'POST', body: 'Hello'}
  await expect(send('/a', write)).rejects.toBe(LOST)
  expect(keys).toHaveLength(1)
  await send('/a', write)
  await send('/a', write)
  expect(keys[1]).toBe(keys[0])
  expect(keys[2]).not.toBe(keys[0])
})
