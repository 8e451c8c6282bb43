import type {KeyValueStore} from '@/platform/types'
import {settle} from '../../../testing/virtualClock'
import {createKeptTyping, saveKeptTyping} from './keptTyping'

function createStorage() {
  const values = new Map<string, string>()
  let writes = 0
  const storage: KeyValueStore = {
    getItem: async key => values.get(key) ?? null,
    async setItem(key, value) {
      writes += 1
      await settle()
      values.set(key, value)
    },
    removeItem: async key => void values.delete(key),
  }
  return {storage, values, writes: () => writes}
}

test('of what comes while the device writes only the newest is written', async () => {
  const {storage, writes} = createStorage()
  const kept = createKeptTyping(storage)
  for (const text of ['a', 'ab', 'abcd', 'abc']) kept.keep('draft', 'anna', {text})
  expect(await kept.read('draft', 'anna')).toEqual({text: 'abc'})
  expect(await kept.read('draft', 'boris')).toBeNull()
  expect(writes()).toBe(2)
})

test('the last words before the end of the app are saved once; refused, they stay', async () => {
  const {storage, values} = createStorage()
  createKeptTyping(storage).keep('typing', 'anna', {id: 'n1', text: 'half a wo'})
  await settle()
  await settle()

  const kept = createKeptTyping(storage)
  const refuse = async () => {
    throw new Error('no')
  }
  await expect(saveKeptTyping('anna', refuse, kept)).rejects.toThrow('no')
  const saved: unknown[] = []
  const save = async (change: unknown) => saved.push(change)
  await saveKeptTyping('anna', save, kept)
  await settle()
  await saveKeptTyping('anna', save, kept)
  expect(saved).toEqual([{id: 'n1', text: 'half a wo'}])
  expect(values.size).toBe(0)
})
