import type {ApiFetch} from '@/auth/types'
import {createIdempotencyKey, idempotencyHeaders} from '@/auth/api/sendOnce'
import type {WorkspaceDraft} from './draft'

/** Maximum difference between the clocks of device and service. */
const CLOCK_TOLERANCE_MS = 60_000

const normalize = (text: unknown) =>
  (typeof text === 'string' ? text : '').trim().replace(/\s+/g, ' ').toLocaleLowerCase('ru')

interface ListedProject {
  name?: unknown
  goal?: unknown
  createdAt?: string | null
  updatedAt?: string | null
}

/** Returns whether `list` contains a workspace with this name and goal that was created after `since`. */
export function wasWorkspaceCreatedSince(
  list: unknown,
  {name, goal}: Pick<WorkspaceDraft, 'name' | 'goal'>,
  since: number,
): boolean {
  const projects = Array.isArray(list) ? (list as (ListedProject | null)[]) : []
  return projects.some(project => {
    const createdAtMs = Date.parse(project?.createdAt ?? project?.updatedAt ?? '')
    return (
      normalize(project?.name) === normalize(name) &&
      normalize(project?.goal) === normalize(goal) &&
      createdAtMs >= since - CLOCK_TOLERANCE_MS
    )
  })
}

interface SubmitterDependencies {
  apiFetch: ApiFetch
  createUuid: () => string
  now: () => number
}

/**
 * Returns a function that lets the service create a workspace from a draft. Retries reuse the idempotency
 * key, so only one workspace is created. If the request fails, it looks for the new workspace in the user's
 * list, as only the response may have been lost. Resolves with whether the workspace exists.
 */
export function createProposalSubmitter({apiFetch, createUuid, now}: SubmitterDependencies) {
  const key = createIdempotencyKey('workspace-confirm', createUuid)
  /** Time of the first attempt, because that one may have created the workspace. */
  let firstAttemptAt: number | null = null
  return async (workspaceDraft: WorkspaceDraft): Promise<boolean> => {
    firstAttemptAt ??= now()
    try {
      await apiFetch('/ai/workspaces/create/confirm', {
        method: 'POST',
        headers: idempotencyHeaders(key),
        body: JSON.stringify({workspaceDraft}),
      })
      return true
    } catch {
      const list = await apiFetch('/workspaces').catch(() => null)
      return wasWorkspaceCreatedSince(list, workspaceDraft, firstAttemptAt)
    }
  }
}
