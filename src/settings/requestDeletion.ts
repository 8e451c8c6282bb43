import {isServiceAnswer, UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import {AI_TIMEOUT_MS} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import {settingsCopy} from './copy'

const REACHABLE_TIMEOUT_MS = 10_000

interface DeletionDependencies {
  apiFetch: ApiFetch
  isAccountGone: () => boolean
}

/** Deletes the account or all of its data. Resolves after the service has confirmed it. */
export async function requestDeletion(
  what: 'account' | 'data',
  {apiFetch, isAccountGone}: DeletionDependencies,
): Promise<void> {
  const [path, confirmation] =
    what === 'account' ? ['/account', 'DELETE_ACCOUNT'] : ['/account/data', 'DELETE_DATA']
  // Fails if offline. After this check, a missing response means that the outcome is unknown.
  await apiFetch('/users/me', {timeoutMs: REACHABLE_TIMEOUT_MS})
  try {
    await sendOnce(apiFetch)(path, {
      method: 'DELETE',
      body: JSON.stringify({confirmation}),
      // Deleting many records may take the service minutes.
      timeoutMs: AI_TIMEOUT_MS,
    })
  } catch (error) {
    if (what === 'account' && isAccountGone()) return
    if (isServiceAnswer(error)) throw error
    throw new UserFacingError(settingsCopy.dialogs.deleteUnclear, {cause: error})
  }
}
