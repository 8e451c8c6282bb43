import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'

const KEY = 'tandeo.call-recording.handled.v1'
const MAX_STORED_KEYS = 300

/** Returns the keys of calls that the user was already asked about. */
export async function loadHandledOccurrences(
  storage: Pick<KeyValueStore, 'getItem'>,
): Promise<ReadonlySet<string>> {
  const stored = await readStored(storage, KEY)
  return new Set(Array.isArray(stored) ? stored.filter(key => typeof key === 'string') : [])
}

export const storeHandledOccurrences = (
  storage: Pick<KeyValueStore, 'setItem'>,
  keys: ReadonlySet<string>,
) => storage.setItem(KEY, JSON.stringify([...keys].slice(-MAX_STORED_KEYS)))
