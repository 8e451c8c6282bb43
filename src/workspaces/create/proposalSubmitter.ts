import type {ApiFetch} from '@/auth/types'
import {createIdempotencyKey, idempotencyHeaders} from '@/auth/api/sendOnce'
import type {WorkspaceDraft} from './draft'

/** By how much the clocks of device and service may differ. */
const CLOCK_TOLERANCE_MS = 60_000

const normalize = (text: unknown) =>
  (typeof text === 'string' ? text : '').trim().replace(/\s+/g, ' ').toLocaleLowerCase('ru')

interface ListedProject {
  name?: unknown
  goal?: unknown
  createdAt?: string | null
  updatedAt?: string | null
}

/** Whether the list holds the project as one that was made since. */
export function wasWorkspaceCreatedSince(
  list: unknown,
  {name, goal}: Pick<WorkspaceDraft, 'name' | 'goal'>,
  since: number,
): boolean {
  const projects = Array.isArray(list) ? (list as (ListedProject | null)[]) : []
  return projects.some(project => {
    const madeAt = Date.parse(project?.createdAt ?? project?.updatedAt ?? '')
    return (
      normalize(project?.name) === normalize(name) &&
      normalize(project?.goal) === normalize(goal) &&
      madeAt >= since - CLOCK_TOLERANCE_MS
    )
  })
}

interface ConfirmationNeeds {
  apiFetch: ApiFetch
  createUuid: () => string
  now: () => number
}

/**
 * Has the service make one proposal. All tries carry the same key, so that it makes the project once; when
 * the answer is lost, the project is looked for among the user's. Resolves whether it is there.
 */
export function createProposalSubmitter({apiFetch, createUuid, now}: ConfirmationNeeds) {
  const key = createIdempotencyKey('workspace-confirm', createUuid)
  /** An earlier try may have made it. */
  let firstTryAt: number | null = null
  return async (workspaceDraft: WorkspaceDraft): Promise<boolean> => {
    firstTryAt ??= now()
    try {
      await apiFetch('/ai/workspaces/create/confirm', {
        method: 'POST',
        headers: idempotencyHeaders(key),
        body: JSON.stringify({workspaceDraft}),
      })
      return true
    } catch {
      const list = await apiFetch('/workspaces').catch(() => null)
      return wasWorkspaceCreatedSince(list, workspaceDraft, firstTryAt)
    }
  }
}
