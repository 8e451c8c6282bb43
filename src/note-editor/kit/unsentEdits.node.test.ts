import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {textToContent} from '@/data/model/noteContent'
import {createSerialQueue} from '@/platform/createSerialQueue'
import type {SynchronousStore, KeyValueStore} from '@/platform/types'
import {createUnsentEditsStore} from './unsentEdits'

const edits = (text: string) => ({
  update: text,
  copy: {title: 'List', text, content: textToContent(text)},
})

/** A device whose app can end at any moment, and what is still on it then. */
function createDevice({room = Infinity} = {}) {
  const [slow, quick] = [new Map<string, string>(), new Map<string, string>()]
  const quickStorage: SynchronousStore = {
    keys: () => [...quick.keys()],
    getItem: key => quick.get(key) ?? null,
    setItem(key, value) {
      if (value.length > room) throw new Error('No room')
      quick.set(key, value)
    },
    removeItem: key => void quick.delete(key),
  }
  const turns = createSerialQueue()
  return {
    slow,
    quick,
    /** Another start of the app, or another tab. */
    start() {
      let hasEnded = false
      const unlessEnded = async <Value>(work: () => Value): Promise<Value> => {
        if (hasEnded) throw new Error('The app has ended')
        return work()
      }
      const storage: KeyValueStore = {
        getItem: key => unlessEnded(() => slow.get(key) ?? null),
        setItem: (key, value) => unlessEnded(() => void slow.set(key, value)),
        removeItem: key => unlessEnded(() => void slow.delete(key)),
      }
      const store = createUnsentEditsStore(storage, quickStorage, {
        runExclusive: (_name, work) => turns(work),
      })
      return {...store, end: () => void (hasEnded = true)}
    },
  }
}

test('what a page says in its last moment is there at the next start', async () => {
  const device = createDevice()
  const app = device.start()
  const page = app.startPage('anna', 'n1')
  await page.keep(edits('Milk'))
  page.keep(edits('Milk, bread')).catch(() => {})
  app.end()
  expect(await device.start().startPage('anna', 'n1').begin()).toEqual(['Milk, bread'])
  expect(device.quick.size).toBe(0)
})

test('what two tabs write is kept side by side, and only what the service has goes', async () => {
  const device = createDevice()
  const [first, second] = [device.start(), device.start()].map(app => app.startPage('anna', 'n1'))
  await Promise.all([first!.keep(edits('Milk')), second!.keep(edits('Bread'))])
  const third = device.start().startPage('anna', 'n1')
  expect(await third.begin()).toEqual(['Milk', 'Bread'])
  // The third has the others' words, but not what is written after them.
  await third.keep(edits('Milk and bread'))
  await second!.keep(edits('Bread, butter'))
  await third.forget()
  expect(await device.start().startPage('anna', 'n1').begin()).toEqual(['Bread, butter'])
  await second!.forget()
  expect(device.slow.size).toBe(0)
})

test('a note that is too long for the journal is kept all the same', async () => {
  const device = createDevice({room: 500})
  const page = device.start().startPage('anna', 'n1')
  await page.keep(edits('Milk'))
  await page.keep(edits('Milk'.repeat(500)))
  expect(await device.start().startPage('anna', 'n1').begin()).toEqual(['Milk'.repeat(500)])
})

test('what the service refuses can be read, whoever wrote it and however long ago', async () => {
  const device = createDevice()
  device.slow.set(noteStorageKeys.unsentEdits('anna'), JSON.stringify({n1: edits('Milk')}))
  const app = device.start()
  await app.startPage('anna', 'n1').keep(edits('Bread'))
  const read: string[] = []
  await app.moveToCopy('anna', 'n1', async ({text}) => read.push(text))
  expect(read).toEqual(['Milk\nBread'])
  expect(await app.readAll('anna')).toEqual({})
})

test('nothing stays when the account leaves the device, and nothing of another one goes', async () => {
  const device = createDevice()
  const app = device.start()
  await app.startPage('ben', 'n1').keep(edits('Milk'))
  await app.startPage('anna', 'n1').keep(edits('Bread'))
  void app.startPage('anna', 'n2').keep(edits('Butter'))
  await app.removeAll('anna')
  expect([...device.quick.keys(), ...device.slow.keys()]).toEqual([
    noteStorageKeys.unsentEdits('ben'),
  ])
})
