import type {KeyValueStore} from '@/platform/types'
import {flushPromises} from '../../../testing/virtualClock'
import {createUnsavedTypingStore, flushUnsavedTyping} from './unsavedTypingStore'

function createStorage() {
  const values = new Map<string, string>()
  let writes = 0
  const storage: KeyValueStore = {
    getItem: async key => values.get(key) ?? null,
    async setItem(key, value) {
      writes += 1
      await flushPromises()
      values.set(key, value)
    },
    removeItem: async key => void values.delete(key),
  }
  return {storage, values, writes: () => writes}
}

test('of several saves during a write, only the last is written', async () => {
  const {storage, writes} = createStorage()
  const store = createUnsavedTypingStore(storage)
  for (const text of ['a', 'ab', 'abcd', 'abc']) store.save('draft', 'anna', {text})
  expect(await store.read('draft', 'anna')).toEqual({text: 'abc'})
  expect(await store.read('draft', 'boris')).toBeNull()
  expect(writes()).toBe(2)
})

test('typing from before the app was terminated is saved once, and stays stored if saving fails', async () => {
  const {storage, values} = createStorage()
  createUnsavedTypingStore(storage).save('typing', 'anna', {id: 'n1', text: 'half a wo'})
  await flushPromises()
  await flushPromises()

  const store = createUnsavedTypingStore(storage)
  const refuse = async () => {
    throw new Error('no')
  }
  await expect(flushUnsavedTyping('anna', refuse, store)).rejects.toThrow('no')
  const saved: unknown[] = []
  const save = async (change: unknown) => saved.push(change)
  await flushUnsavedTyping('anna', save, store)
  await flushPromises()
  await flushUnsavedTyping('anna', save, store)
  expect(saved).toEqual([{id: 'n1', text: 'half a wo'}])
  expect(values.size).toBe(0)
})
