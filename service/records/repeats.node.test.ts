import {mkdtempSync, rmSync} from 'node:fs'
import {tmpdir} from 'node:os'
import {join} from 'node:path'
import {createTestService, type TestDevice} from '../testing'

type Fields = Record<string, unknown>

const folder = mkdtempSync(join(tmpdir(), 'tandeo-repeats-'))
afterAll(() => rmSync(folder, {recursive: true}))

const recurrence = {rrule: 'FREQ=DAILY;COUNT=5', dtstart: '2026-03-11T09:00:00', timezone: 'UTC'}
const at = '2026-03-12T09:00:00.000Z'

/** A write, and what somebody else does to the same record before the write is repeated. */
interface Write {
  make?: [method: string, path: string, body: Fields]
  write: [method: string, path: string, body?: Fields]
  since: [method: string, path: string, body?: Fields]
}

const project = {name: 'Дача'}
const cases: Record<string, Write> = {
  'a new task': {
    write: ['PUT', '/tasks/t', {title: 'Хлеб', updatedAt: null}],
    since: ['PATCH', '/tasks/t', {title: 'Хлеб и молоко'}],
  },
  'a changed task': {
    make: ['PUT', '/tasks/t', {title: 'Хлеб', updatedAt: null}],
    write: ['PATCH', '/tasks/t', {title: 'Батон'}],
    since: ['PATCH', '/tasks/t', {title: 'Хлеб и молоко'}],
  },
  'a deleted task': {
    make: ['PUT', '/tasks/t', {title: 'Хлеб', updatedAt: null}],
    write: ['DELETE', '/tasks/t'],
    since: ['POST', '/tasks/t/restore'],
  },
  'a note': {
    write: ['PUT', '/notes/n', {title: 'Идеи', text: 'один', updatedAt: null}],
    since: ['PUT', '/notes/n', {title: 'Идеи', text: 'два', updatedAt: null}],
  },
  'a new event': {
    write: ['POST', '/events', {title: 'Врач'}],
    since: ['PATCH', '/events/{id}', {title: 'Зубной'}],
  },
  'a new project': {
    write: ['POST', '/workspaces', project],
    since: ['PATCH', '/workspaces/{id}', {name: 'Дача и сад'}],
  },
  'a changed project': {
    make: ['POST', '/workspaces', project],
    write: ['PATCH', '/workspaces/{id}', {goal: 'Яблони'}],
    since: ['PATCH', '/workspaces/{id}', {goal: 'Груши'}],
  },
  'a new series': {
    write: ['POST', '/tasks/series', {title: 'Полив', recurrence}],
    since: ['PATCH', '/tasks/series/{id}', {title: 'Полив и прополка'}],
  },
  'a changed series': {
    make: ['POST', '/events/series', {title: 'Планёрка', recurrence}],
    write: ['PATCH', '/events/series/{id}', {start: '10:00'}],
    since: ['PATCH', '/events/series/{id}', {start: '11:00'}],
  },
  'a changed occurrence': {
    make: ['POST', '/tasks/series', {title: 'Полив', recurrence}],
    write: ['PATCH', `/tasks/series/{id}/occurrences/${at}`, {completedAt: at}],
    since: ['PATCH', `/tasks/series/{id}/occurrences/${at}`, {completedAt: null}],
  },
}

const everythingOf = ({request}: TestDevice) =>
  ['/tasks', '/notes', '/events', '/workspaces', '/tasks/series/occurrences'].map(path =>
    request('GET', path),
  )

test.each(Object.entries(cases))(
  '%s: sent again under its key, also after a restart, it takes nothing back',
  (name, {make, write, since}) => {
    const options = {
      databasePath: join(folder, `${name}.db`),
      now: () => Date.parse('2026-03-10T08:00:00.000Z'),
    }
    let device = createTestService(options)
    let recordId = ''
    const send = ([method, path, body]: [string, string, Fields?], headers = {}) => {
      const reply = device.request<Fields | undefined>(
        method,
        path.replace('{id}', recordId),
        body,
        headers,
      )
      if (typeof reply?.id === 'string') recordId ||= reply.id
      return reply
    }
    if (make) send(make)
    const key = {'idempotency-key': 'outbox:1'}
    const answer = send(write, key)
    send(since)
    const before = everythingOf(device)
    expect(send(write, key)).toEqual(answer)
    device.service.close()
    device = createTestService({...options, seed: 'restarted'})
    expect(send(write, {'x-mutation-id': 'outbox:1'})).toEqual(answer)
    expect(everythingOf(device)).toEqual(before)
    device.service.close()
  },
)

test('a device that was away long keeps its answers, whatever the others write meanwhile', () => {
  const phone = createTestService()
  const tablet = phone.signIn(phone.email, 'tablet')
  phone.request('PUT', '/tasks/t', {title: 'Хлеб', updatedAt: null})
  const rename = (device: TestDevice, title: string, key: string) =>
    device.request('PATCH', '/tasks/t', {title}, {'idempotency-key': key})
  rename(phone, 'Батон', 'phone:1')
  for (let turn = 0; turn < 100; turn += 1) rename(tablet, `Сухари ${turn}`, `tablet:${turn}`)
  rename(phone, 'Батон', 'phone:1')
  expect(phone.request('GET', '/tasks/t')).toMatchObject({title: 'Сухари 99'})
})
