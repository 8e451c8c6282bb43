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

test('of what comes while the device writes only the newest is written', async () => {
  const {storage, writes} = createStorage()
  const kept = createUnsavedTypingStore(storage)
  for (const text of ['a', 'ab', 'abcd', 'abc']) kept.save('draft', 'anna', {text})
  expect(await kept.read('draft', 'anna')).toEqual({text: 'abc'})
  expect(await kept.read('draft', 'boris')).toBeNull()
  expect(writes()).toBe(2)
})

test('the last words before the end of the app are saved once; refused, they stay', async () => {
  const {storage, values} = createStorage()
  createUnsavedTypingStore(storage).save('typing', 'anna', {id: 'n1', text: 'half a wo'})
  await flushPromises()
  await flushPromises()

  const kept = createUnsavedTypingStore(storage)
  const refuse = async () => {
    throw new Error('no')
  }
  await expect(flushUnsavedTyping('anna', refuse, kept)).rejects.toThrow('no')
  const saved: unknown[] = []
  const save = async (change: unknown) => saved.push(change)
  await flushUnsavedTyping('anna', save, kept)
  await flushPromises()
  await flushUnsavedTyping('anna', save, kept)
  expect(saved).toEqual([{id: 'n1', text: 'half a wo'}])
  expect(values.size).toBe(0)
})
