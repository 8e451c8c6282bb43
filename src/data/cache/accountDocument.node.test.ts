import {flushPromises} from '../../../testing/virtualClock'
import {
  createAccountDocument,
  getDeltaKey,
  endsWithWriteId,
  type StoredAccount,
} from './accountDocument'

const KEY = 'account'
const makeTasks = (count: number) =>
  Array.from({length: count}, (_, id) => ({id, title: `Task ${id}`}))

/** A device whose app is killed after the given write, or that loses the account to another tab during it. */
function createDevice({
  values = new Map<string, string>(),
  lastWrite = Number.POSITIVE_INFINITY,
  lostDuring = Number.POSITIVE_INFINITY,
  fullWriteMaxLength = 1000,
} = {}) {
  const written: [key: string, length: number][] = []
  const write = async (key: string, value: string | null) => {
    if (written.length >= lastWrite) return new Promise<void>(() => {})
    written.push([key, value?.length ?? 0])
    if (value === null) values.delete(key)
    else values.set(key, value)
  }
  let state: StoredAccount = {lists: {tasks: makeTasks(100)}, rest: {cursor: '0'}}
  let stamps = 0
  const timers: {ms: number; callback: () => void}[] = []
  const account = createAccountDocument({
    storage: {
      getItem: async key => values.get(key) ?? null,
      setItem: write,
      removeItem: key => write(key, null),
    },
    key: KEY,
    unreadableKey: 'aside',
    read: () => (written.length < lostDuring ? state : null),
    createStamp: () => `${lastWrite}.${(stamps += 1)}`,
    scheduleTimeout(ms, callback) {
      if (ms === 0) setImmediate(callback)
      else timers.push({ms, callback})
      return () => {}
    },
    runInOrder: job => job(),
    fullWriteMaxLength,
  })
  return {
    account,
    values,
    written,
    timers,
    /** Continues with the loaded data. */
    take({tasks, cursor}: Record<string, unknown>) {
      state = {lists: {tasks: tasks as object[]}, rest: {cursor}}
    },
    edit: async (id: number, title: string) => {
      const tasks = state.lists.tasks!.with(id, {id, title})
      state = {lists: {tasks}, rest: {cursor: title}}
      await account.write()
    },
  }
}

const titles = (stored: Record<string, unknown> | null) =>
  ((stored ?? {tasks: []}).tasks as {title: string}[]).map(({title}) => title)

test('an edit of a large account writes only a delta, and the document is rewritten later', async () => {
  const {account, written, timers, edit} = createDevice()
  await account.write()
  expect(timers).toHaveLength(0)
  written.length = 0
  await edit(7, 'Milk')
  expect(written).toEqual([[getDeltaKey(KEY), expect.any(Number)]])
  expect(written[0]![1]).toBeLessThan(200)
  expect(timers).toHaveLength(0)
  await edit(8, 'Bread, butter and jam')
  expect(timers).toHaveLength(1)
  await account.compact()
  expect(written.map(([key]) => key).slice(2)).toEqual([getDeltaKey(KEY), KEY])
})

test.each([1000, 1_000_000])(
  "unchanged data isn't written again and keeps its write ID (%i)",
  async fullWriteMaxLength => {
    const {account, values, edit} = createDevice({fullWriteMaxLength})
    await account.write()
    await edit(7, 'Milk')
    const writeId = account.getWriteId()!
    const latest = values.get(getDeltaKey(KEY)) ?? values.get(KEY)!
    expect(endsWithWriteId(latest, writeId)).toBe(true)

    const next = createDevice({values, fullWriteMaxLength})
    next.take((await next.account.load())!)
    await next.account.write()
    expect(next.written).toEqual([])
    expect(next.account.getWriteId()).toBe(writeId)
    await next.edit(8, 'Bread')
    expect(next.account.getWriteId()).not.toBe(writeId)
  },
)

// The writes: the account document and its write ID, the first edit, both writes of the compaction, the second edit.
test.each([1, 2, 3, 4, 5, 6])(
  'an app killed after write %i loses no saved data',
  async lastWrite => {
    const {account, values, written, edit} = createDevice({lastWrite})
    void (async () => {
      await account.write()
      await edit(7, 'Milk')
      await account.compact()
      await edit(8, 'Bread')
    })()
    while (written.length < lastWrite) await flushPromises()
    const found = titles(await createDevice({values}).account.load())
    expect(found).toHaveLength(100)
    expect([found[7], found[8]]).toEqual([
      lastWrite >= 3 ? 'Milk' : 'Task 7',
      lastWrite >= 6 ? 'Bread' : 'Task 8',
    ])
  },
)

test.each([1, 4])(
  'a tab that loses the account during write %i stops writing',
  async lostDuring => {
    const {account, written, edit} = createDevice({lostDuring})
    await account.write()
    await edit(7, 'Milk')
    await account.compact()
    expect(written).toHaveLength(lostDuring)
  },
)

test('an unreadable delta is quarantined and the document is still used', async () => {
  const {account, values, edit} = createDevice()
  await account.write()
  await edit(7, 'Milk')
  values.set(getDeltaKey(KEY), '[{"stamp"')
  const next = createDevice({values})
  expect(titles(await next.account.load())[7]).toBe('Task 7')
  await next.edit(1, 'Bread')
  expect(values.get(getDeltaKey('aside'))).toBe('[{"stamp"')
  await next.account.remove()
  expect([...values.keys()]).toEqual([])
})
