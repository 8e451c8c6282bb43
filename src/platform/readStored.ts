import type {KeyValueStore} from './types'

/**
 * Returns the parsed JSON value stored under `key`, without validation; null when it is missing or invalid.
 */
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
