import {mkdtempSync, rmSync} from 'node:fs'
import {tmpdir} from 'node:os'
import {join} from 'node:path'
import {createService} from './createService'
import {createDemoDatabase, demoAccounts, findDemoLocales} from './demo'
import {createSeededBytes} from './testing'

type Fields = Record<string, unknown>

const folder = mkdtempSync(join(tmpdir(), 'tandeo-demo-'))
afterAll(() => rmSync(folder, {recursive: true}))

const timeZone = 'Europe/Moscow'

test.each([
  ['on a Wednesday morning', '2026-03-11T06:00:00.000Z', 'en'],
  ['late on a Sunday', '2026-12-27T20:50:00.000Z', 'es'],
] as const)('the demo accounts are in the middle of a life: %s', (_situation, startsAt, locale) => {
  const surroundings = {
    databasePath: join(folder, `${startsAt.slice(0, 10)}.db`),
    now: () => Date.parse(startsAt),
    randomBytes: createSeededBytes('demo'),
    origin: 'http://service.test',
  }
  const password = 'another password'
  createDemoDatabase({...surroundings, timeZone, password, locales: ['ru', locale]})
  expect(findDemoLocales(surroundings, password)).toEqual(expect.arrayContaining(['ru', locale]))
  expect(findDemoLocales(surroundings, 'a wrong password')).toEqual([])
  const service = createService(surroundings)
  const send = (method: string, address: string, body?: unknown, headers = {}) => {
    const [path = '', query] = address.split('?')
    return service.handle({
      method,
      path,
      query: new URLSearchParams(query),
      headers: {'x-timezone': timeZone, ...headers},
      body,
    }).body
  }
  const readerOf = ({email}: {email: string}) => {
    const {accessToken} = send('POST', '/auth/login/email', {email, password}) as {
      accessToken: string
    }
    return <Body = Fields[]>(path: string) =>
      send('GET', path, undefined, {authorization: `Bearer ${accessToken}`}) as Body
  }
  const read = readerOf(demoAccounts.ru)

  const tasks = read('/tasks')
  expect(tasks.filter(task => !task.parentId && !task.seriesId).length).toBeGreaterThanOrEqual(40)
  expect(read('/workspaces')).toHaveLength(4)
  const {tasks: day, events} = read<{
    tasks: Record<string, Fields[]>
    events: {eventToday: Fields[]}
  }>('/workspaces/overview/today')
  expect(day.overdue!.length).toBeGreaterThan(2)
  expect(day.overdue!.length).toBeLessThan(10)
  expect(events.eventToday.length).toBeGreaterThanOrEqual(2)
  const notes = read('/notes')
  expect(notes.length).toBeGreaterThanOrEqual(12)
  expect(new Set(notes.map(note => String(note.updatedAt).slice(0, 10))).size).toBeGreaterThan(5)
  const [chat] = read<{items: Fields[]}>('/ai-chat').items
  const messages = `/ai-chat/${String(chat!.id)}/messages`
  expect(read(`${messages}?limit=2`)).toEqual(read(messages).slice(-2))
  // No record has a date of change in the future.
  for (const record of [...tasks, ...notes, ...read('/events')]) {
    expect(String(record.updatedAt) <= startsAt).toBe(true)
  }
  const readOther = readerOf(demoAccounts[locale])
  for (const path of ['/tasks', '/notes', '/events', '/workspaces', '/notifications', '/ai-agents'])
    expect(JSON.stringify(readOther(path))).not.toMatch(/[а-яё]/i)
  expect(readOther('/tasks')).toHaveLength(tasks.length)
  service.close()
})
