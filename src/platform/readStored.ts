import type {KeyValueStore} from './types'

/** What the device keeps under that key, unchecked; null when there is nothing that can be read. */
export async function readStored(
  storage: Pick<KeyValueStore, 'getItem'>,
  key: string,
): Promise<unknown> {
  try {
    return JSON.parse((await storage.getItem(key)) ?? 'null')
  } catch {
    return null
  }
}
