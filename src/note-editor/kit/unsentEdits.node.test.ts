import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import {textToContent} from '@/data/model/noteContent'
import {createSerialQueue} from '@/platform/createSerialQueue'
import type {SynchronousStore, KeyValueStore} from '@/platform/types'
import {createUnsentEditsStore} from './unsentEdits'

const edits = (text: string) => ({
  update: text,
  copy: {title: 'List', text, content: textToContent(text)},
})

/** Creates a device on which the app can be terminated at any moment. `slow` and `quick` hold the persisted values. */
function createDevice({capacity = Infinity} = {}) {
  const [slow, quick] = [new Map<string, string>(), new Map<string, string>()]
  const quickStorage: SynchronousStore = {
    keys: () => [...quick.keys()],
    getItem: key => quick.get(key) ?? null,
    setItem(key, value) {
      if (value.length > capacity) throw new Error('No room')
      quick.set(key, value)
    },
    removeItem: key => void quick.delete(key),
  }
  const queue = createSerialQueue()
  return {
    slow,
    quick,
    /** Starts the app again, or opens another tab. */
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
        runExclusive: (_name, work) => queue(work),
      })
      return {...store, end: () => void (hasEnded = true)}
    },
  }
}

test('edits saved right before the app is terminated are restored at the next start', async () => {
  const device = createDevice()
  const app = device.start()
  const page = app.startPage('anna', 'n1')
  await page.keep(edits('Milk'))
  page.keep(edits('Milk, bread')).catch(() => {})
  app.end()
  expect(await device.start().startPage('anna', 'n1').begin()).toEqual(['Milk, bread'])
  expect(device.quick.size).toBe(0)
})

test('edits of two tabs are stored separately, and only confirmed ones are removed', async () => {
  const device = createDevice()
  const [first, second] = [device.start(), device.start()].map(app => app.startPage('anna', 'n1'))
  await Promise.all([first!.keep(edits('Milk')), second!.keep(edits('Bread'))])
  const third = device.start().startPage('anna', 'n1')
  expect(await third.begin()).toEqual(['Milk', 'Bread'])
  // The third page includes the edits that existed when it started, but no later ones.
  await third.keep(edits('Milk and bread'))
  await second!.keep(edits('Bread, butter'))
  await third.forget()
  expect(await device.start().startPage('anna', 'n1').begin()).toEqual(['Bread, butter'])
  await second!.forget()
  expect(device.slow.size).toBe(0)
})

test('edits that are too long for the journal are saved as well', async () => {
  const device = createDevice({capacity: 500})
  const page = device.start().startPage('anna', 'n1')
  await page.keep(edits('Milk'))
  await page.keep(edits('Milk'.repeat(500)))
  expect(await device.start().startPage('anna', 'n1').begin()).toEqual(['Milk'.repeat(500)])
})

test('refused edits of all pages are moved into one copy', async () => {
  const app = createDevice().start()
  await app.startPage('anna', 'n1').keep(edits('Milk'))
  await app.startPage('anna', 'n1').keep(edits('Bread'))
  const read: string[] = []
  await app.moveToCopy('anna', 'n1', async ({text}) => read.push(text))
  expect(read).toEqual(['Milk\nBread'])
  expect(await app.readAll('anna')).toEqual({})
})

test('removing all edits of an account keeps those of other accounts', async () => {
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
