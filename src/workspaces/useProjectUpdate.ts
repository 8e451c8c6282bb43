import {UserFacingError} from '@/auth/api/errors'
import {findRecord, useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {workspacesCopy} from './copy'

/**
 * Returns a function that updates a workspace. It rejects with a message for the user when the workspace no
 * longer exists, so that the form stays open with its input.
 */
export function useProjectUpdate({id, name}: Workspace) {
  const updateWorkspace = useDataSelector(data => data.updateWorkspace)
  const isGone = useDataSelector(data => findRecord(data, 'workspace', id) === undefined)
  return async (change: Partial<Workspace>) => {
    if (isGone) throw new UserFacingError(workspacesCopy.gone.body(name))
    await updateWorkspace({id, ...change})
  }
}
