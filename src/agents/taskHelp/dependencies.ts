import {UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import type {Task} from '@/data/types'
import {miscCopy} from '@/i18n/miscCopy'
import type {Clock} from '@/platform/types'
import type {UserSettingsSnapshot} from './settingsSnapshot'

/** Functions of the app that task help uses. */
export interface TaskHelpDependencies {
  apiFetch: ApiFetch
  requestConsent: () => Promise<boolean>
  loadSettings: () => Promise<UserSettingsSnapshot>
  ensureTaskSynced: (taskId: string) => Promise<void>
  createSubtask: (taskId: string, subtask: Partial<Task>) => Promise<unknown>
}

export type WithTimeout = <Result>(request: Promise<Result>) => Promise<Result>

const REQUEST_TIMEOUT_MS = 60_000

/** Rejects if a request takes longer than a minute. The request itself isn't aborted. */
export const createWithTimeout =
  (clock: Clock): WithTimeout =>
  request => {
    let timer: unknown
    const timeout = new Promise<never>((_, reject) => {
      const fail = () => reject(new UserFacingError(miscCopy.helpTask.timeout))
      timer = clock.setTimeout(fail, REQUEST_TIMEOUT_MS)
    })
    return Promise.race([request, timeout]).finally(() => clock.clearTimeout(timer))
  }
