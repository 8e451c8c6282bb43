import type {ApiFetch} from '../types'
import {withTimeout} from './timeout'

/** Whoever looks has waited for the answer already. */
const VERIFY_TIMEOUT_MS = 10_000

/**
 * A write whose answer got lost on the way may have been carried out all the same, and the service would
 * refuse it a second time. `isDone` looks there before it counts as failed.
 */
export async function writeAndVerifyOnFailure(
  apiFetch: ApiFetch,
  write: () => Promise<unknown>,
  isDone: (look: ApiFetch, error: unknown) => Promise<boolean>,
): Promise<void> {
  try {
    await write()
  } catch (error) {
    const read = withTimeout(apiFetch, VERIFY_TIMEOUT_MS)
    const look: ApiFetch = async (path, options) => {
      const reply = await read(path, options)
      if (typeof reply !== 'object' || reply === null) throw new TypeError('No answer')
      return reply
    }
    if (!(await isDone(look, error).catch(() => false))) throw error
  }
}
