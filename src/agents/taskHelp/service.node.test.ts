import {ApiError} from '@/auth/api/errors'
import type {KeyValueStore} from '@/platform/types'
import {getTaskHelpConflictRunId, isTransientTaskHelpError, startTaskHelpRun} from './api'
import {createTaskHelpRunIndex} from './runIndex'
import {getDeviceSettingsSnapshot, loadUserSettingsSnapshot} from './settingsSnapshot'

test('starting a run sends locale and time zone in both fields that the service reads', async () => {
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
])('an error with status %s and payload %j leads to run %s', (status, payload, runId) => {
  expect(getTaskHelpConflictRunId(new ApiError(status, '', payload))).toBe(runId)
})

test('only network and server errors are transient', () => {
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
    ['are empty', undefined, device],
    ['turn notifications off', {notificationsEnabled: false}, {hasNotificationChannel: false}],
    ['turn each channel off', allOff, {hasNotificationChannel: false}],
    ['leave one channel', {...allOff, emailNotificationsEnabled: true}, {}],
    [
      'contain a region',
      {lang: 'es-MX', timezone: ' Asia/Tokyo '},
      {locale: 'es', timezone: 'Asia/Tokyo'},
    ],
    ['contain an unsupported language', {lang: 'de'}, {}],
    ['are invalid', {timezone: 3, notificationsEnabled: false}, {}],
  ])('%s', async (situation, reply, expected) => {
    const snapshot = await loadUserSettingsSnapshot(async () => reply, situation)
    expect(snapshot).toEqual({...device, ...expected})
  })

  test('are cached for five minutes per user, but not after a failure', async () => {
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

describe('the index of runs', () => {
  function createIndex(stored: string | null = null) {
    const writes: (string | null)[] = []
    const store: KeyValueStore = {
      getItem: async () => stored,
      setItem: async (_key, value) => void writes.push((stored = value)),
      removeItem: async () => void writes.push((stored = null)),
    }
    return {writes, ...createTaskHelpRunIndex(store)}
  }

  test('keeps the latest 50 runs by task and writes only changes', async () => {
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

  test('removes its storage entry with the last run', async () => {
    const index = createIndex('{"t1":"","t2":5,"t3":"r3"}')
    expect(await index.readTaskHelpRunId('t1')).toBeNull()
    expect(await index.readTaskHelpRunId('t3')).toBe('r3')
    await index.forgetTaskHelpRunId('t3')
    expect(index.writes).toEqual([null])
  })

  test('replaces a corrupted storage entry', async () => {
    const index = createIndex('{broken')
    expect(await index.readTaskHelpRunId('t1')).toBeNull()
    await index.rememberTaskHelpRunId('t1', 'r1')
    expect(index.writes).toEqual(['{"t1":"r1"}'])
  })
})
