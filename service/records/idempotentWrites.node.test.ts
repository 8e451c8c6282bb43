import {mkdtempSync, rmSync} from 'node:fs'
import {tmpdir} from 'node:os'
import {join} from 'node:path'
import {createTestService, type TestDevice} from '../testing'

type Fields = Record<string, unknown>

const folder = mkdtempSync(join(tmpdir(), 'tandeo-repeats-'))
afterAll(() => rmSync(folder, {recursive: true}))

const recurrence = {rrule: 'FREQ=DAILY;COUNT=5', dtstart: '2026-03-11T09:00:00', timezone: 'UTC'}
const at = '2026-03-12T09:00:00.000Z'

/** A write, and a later change of the same record by somebody else, made before the write is retried. */
interface Write {
  setUp?: [method: string, path: string, body: Fields]
  write: [method: string, path: string, body?: Fields]
  laterChange: [method: string, path: string, body?: Fields]
}

const project = {name: 'Дача'}
const cases: Record<string, Write> = {
  'a new task': {
    write: ['PUT', '/tasks/t', {title: 'Хлеб', updatedAt: null}],
    laterChange: ['PATCH', '/tasks/t', {title: 'Хлеб и молоко'}],
  },
  'a changed task': {
    setUp: ['PUT', '/tasks/t', {title: 'Хлеб', updatedAt: null}],
    write: ['PATCH', '/tasks/t', {title: 'Батон'}],
    laterChange: ['PATCH', '/tasks/t', {title: 'Хлеб и молоко'}],
  },
  'a deleted task': {
    setUp: ['PUT', '/tasks/t', {title: 'Хлеб', updatedAt: null}],
    write: ['DELETE', '/tasks/t'],
    laterChange: ['POST', '/tasks/t/restore'],
  },
  'a note': {
    write: ['PUT', '/notes/n', {title: 'Идеи', text: 'один', updatedAt: null}],
    laterChange: ['PUT', '/notes/n', {title: 'Идеи', text: 'два', updatedAt: null}],
  },
  'a new event': {
    write: ['POST', '/events', {title: 'Врач'}],
    laterChange: ['PATCH', '/events/{id}', {title: 'Зубной'}],
  },
  'a new project': {
    write: ['POST', '/workspaces', project],
    laterChange: ['PATCH', '/workspaces/{id}', {name: 'Дача и сад'}],
  },
  'a changed project': {
    setUp: ['POST', '/workspaces', project],
    write: ['PATCH', '/workspaces/{id}', {goal: 'Яблони'}],
    laterChange: ['PATCH', '/workspaces/{id}', {goal: 'Груши'}],
  },
  'a new series': {
    write: ['POST', '/tasks/series', {title: 'Полив', recurrence}],
    laterChange: ['PATCH', '/tasks/series/{id}', {title: 'Полив и прополка'}],
  },
  'a changed series': {
    setUp: ['POST', '/events/series', {title: 'Планёрка', recurrence}],
    write: ['PATCH', '/events/series/{id}', {start: '10:00'}],
    laterChange: ['PATCH', '/events/series/{id}', {start: '11:00'}],
  },
  'a changed occurrence': {
    setUp: ['POST', '/tasks/series', {title: 'Полив', recurrence}],
    write: ['PATCH', `/tasks/series/{id}/occurrences/${at}`, {completedAt: at}],
    laterChange: ['PATCH', `/tasks/series/{id}/occurrences/${at}`, {completedAt: null}],
  },
}

const readAllRecords = ({request}: TestDevice) =>
  ['/tasks', '/notes', '/events', '/workspaces', '/tasks/series/occurrences'].map(path =>
    request('GET', path),
  )

test.each(Object.entries(cases))(
  '%s: a retry with the same idempotency key changes nothing, even after a restart',
  (name, {setUp, write, laterChange}) => {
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
    if (setUp) send(setUp)
    const key = {'idempotency-key': 'outbox:1'}
    const answer = send(write, key)
    send(laterChange)
    const before = readAllRecords(device)
    expect(send(write, key)).toEqual(answer)
    device.service.close()
    device = createTestService({...options, seed: 'restarted'})
    expect(send(write, {'x-mutation-id': 'outbox:1'})).toEqual(answer)
    expect(readAllRecords(device)).toEqual(before)
    device.service.close()
  },
)

test('a retry is recognized after a long time offline, however much other devices have written', () => {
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
