import {getHttpStatus, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createIdempotentApiWriter} from '@/data/idempotentApiWriter'
import type {Clock} from '@/platform/types'
import {settingsCopy} from './copy'

const REACHABLE_LIMIT_MS = 10_000
/** Years of records take their time to go. */
const FIRST_LIMIT_MS = 180_000
/** What became of it is known by then, or there is no connection. */
const LATER_LIMIT_MS = 30_000
const RETRY_DELAYS_MS = [2_000, 15_000]

const GATEWAY_FAILURES = [502, 503, 504]

/** The service may have done it all the same, or be still at it. */
function isOutcomeUnknown(error: unknown) {
  const status = getHttpStatus(error)
  return status === undefined || GATEWAY_FAILURES.includes(status)
}

interface DeletionDependencies {
  apiFetch: ApiFetch
  isAccountGone: () => boolean
  clock: Clock
}

/**
 * Deletes the account, or all that it has kept, and resolves once the service has done so. Whoever gets no
 * answer asks again under the same key, and hears what became of the first request.
 */
export async function requestDeletion(
  what: 'account' | 'data',
  {apiFetch, isAccountGone, clock}: DeletionDependencies,
): Promise<void> {
  const [path, confirmation] =
    what === 'account' ? ['/account', 'DELETE_ACCOUNT'] : ['/account/data', 'DELETE_DATA']
  const sendOnce = createIdempotentApiWriter(apiFetch, 'deletion')
  const ask = (limitMs: number) =>
    sendOnce({path}, send => {
      const body = JSON.stringify({confirmation})
      return send(path, {method: 'DELETE', body, timeoutMs: limitMs})
    })
  // Without a connection nothing goes out, and that it failed is certain.
  await apiFetch('/users/me', {timeoutMs: REACHABLE_LIMIT_MS})
  try {
    await ask(FIRST_LIMIT_MS)
    return
  } catch (error) {
    if (!isOutcomeUnknown(error)) throw error
  }
  for (const pause of RETRY_DELAYS_MS) {
    await new Promise<void>(resolve => void clock.setTimeout(resolve, pause))
    try {
      await ask(LATER_LIMIT_MS)
      return
    } catch (error) {
      if (what === 'account' && isAccountGone()) return
      if (!isOutcomeUnknown(error)) throw error
    }
  }
  throw new UserFacingError(settingsCopy.dialogs.deleteUnclear)
}
