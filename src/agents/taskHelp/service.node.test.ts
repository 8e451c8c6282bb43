import {ApiError} from '@/auth/api/errors'
import type {KeyValueStore} from '@/platform/types'
import {getTaskHelpConflictRunId, isTransientTaskHelpError, startTaskHelpRun} from './api'
import {createTaskHelpRunIndex} from './runIndex'
import {getDeviceSettingsSnapshot, loadUserSettingsSnapshot} from './settingsSnapshot'

test('a start names the language and the zone twice, as the service reads them', async () => {
  const sent: unknown[] = []
  const apiFetch = async (path: string, options?: {body?: unknown}) =>
    void sent.push(path, JSON.parse(options!.body as string))
  await startTaskHelpRun(apiFetch, 'a/b', {locale: ' en ', timezone: 'Europe/Berlin'})
  expect(sent).toEqual([
    '/tasks/a%2Fb/help-execute',
    {
      taskId: 'a/b',
      locale: 'en',
      language: 'en',
      timezone: 'Europe/Berlin',
      userContext: {timezone: 'Europe/Berlin'},
    },
  ])
})

test.each([
  [409, {runId: '  ', run: {id: ' r2 '}, id: 'r3'}, 'r2'],
  [409, [{runId: 'r1'}], null],
  [409, 'r1', null],
  [400, {runId: 'r1'}, null],
])('a refusal with %s and %j leads to run %s', (status, payload, runId) => {
  expect(getTaskHelpConflictRunId(new ApiError(status, '', payload))).toBe(runId)
})

test('only a failure of the way or of the service itself passes', () => {
  const isTransient = (status: number) => isTransientTaskHelpError(new ApiError(status, ''))
  expect([500, 503, 409, 404, 499].map(isTransient)).toEqual([true, true, false, false, false])
  expect(isTransientTaskHelpError(new Error('no network'))).toBe(true)
})

describe('the user’s settings', () => {
  const device = getDeviceSettingsSnapshot()
  const allOff = {
    pwaNotificationsEnabled: false,
    telegramNotificationsEnabled: false,
    emailNotificationsEnabled: false,
    systemNotificationsEnabled: false,
  }
  test.each([
    ['say nothing', undefined, device],
    ['turn notifications off', {notificationsEnabled: false}, {hasNotificationChannel: false}],
    ['turn each channel off', allOff, {hasNotificationChannel: false}],
    ['leave one channel', {...allOff, emailNotificationsEnabled: true}, {}],
    [
      'name a region',
      {lang: 'es-MX', timezone: ' Asia/Tokyo '},
      {locale: 'es', timezone: 'Asia/Tokyo'},
    ],
    ['name a language that the app lacks', {lang: 'de'}, {}],
    ['can’t be read', {timezone: 3, notificationsEnabled: false}, {}],
  ])('%s', async (situation, reply, expected) => {
    const snapshot = await loadUserSettingsSnapshot(async () => reply, situation)
    expect(snapshot).toEqual({...device, ...expected})
  })

  test('are asked for once in five minutes, by each user, and again after a failure', async () => {
    jest.useFakeTimers({now: 0, doNotFake: ['nextTick', 'queueMicrotask']})
    let requests = 0
    let fails = true
    const apiFetch = async () => {
      requests += 1
      if (fails) throw new Error('offline')
    }
    const load = (userId: string) => loadUserSettingsSnapshot(apiFetch, userId)
    await load('anna')
    fails = false
    await Promise.all([load('anna'), load('anna'), load('ben'), load('ben')])
    expect(requests).toBe(3)
    jest.setSystemTime(299_999)
    await load('ben')
    expect(requests).toBe(3)
    jest.setSystemTime(300_000)
    await load('ben')
    expect(requests).toBe(4)
    jest.useRealTimers()
  })
})

describe('the last runs', () => {
  function createIndex(stored: string | null = null) {
    const writes: (string | null)[] = []
    const store: KeyValueStore = {
      getItem: async () => stored,
      setItem: async (_key, value) => void writes.push((stored = value)),
      removeItem: async () => void writes.push((stored = null)),
    }
    return {writes, ...createTaskHelpRunIndex(store)}
  }

  test('are kept by task, the latest fifty, and written only when something changes', async () => {
    const index = createIndex()
    const tasks = Array.from({length: 51}, (_, place) => `t${place}`)
    await Promise.all(tasks.map(id => index.rememberTaskHelpRunId(id, `run of ${id}`)))
    expect(index.writes).toHaveLength(51)
    expect(await index.readTaskHelpRunId('t0')).toBeNull()
    expect(await index.readTaskHelpRunId('t50')).toBe('run of t50')
    await index.rememberTaskHelpRunId('t50', 'run of t50')
    await index.forgetTaskHelpRunId('t0')
    expect(index.writes).toHaveLength(51)
    await index.rememberTaskHelpRunId('t1', 'another')
    await index.rememberTaskHelpRunId('t51', 'run of t51')
    expect(await index.readTaskHelpRunId('t1')).toBe('another')
    expect(await index.readTaskHelpRunId('t2')).toBeNull()
  })

  test('leave nothing behind when the last one goes', async () => {
    const index = createIndex('{"t1":"","t2":5,"t3":"r3"}')
    expect(await index.readTaskHelpRunId('t1')).toBeNull()
    expect(await index.readTaskHelpRunId('t3')).toBe('r3')
    await index.forgetTaskHelpRunId('t3')
    expect(index.writes).toEqual([null])
  })

  test('start anew over what can’t be read', async () => {
    const index = createIndex('{broken')
    expect(await index.readTaskHelpRunId('t1')).toBeNull()
    await index.rememberTaskHelpRunId('t1', 'r1')
    expect(index.writes).toEqual(['{"t1":"r1"}'])
  })
})
