import {UserFacingError} from '@/auth/api/errors'
import {findRecord, useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {workspacesCopy} from './copy'

/** Changes a project, or fails in words when it has gone: then the form keeps what was typed. */
export function useProjectUpdate({id, name}: Workspace) {
  const updateWorkspace = useDataSelector(data => data.updateWorkspace)
  const isGone = useDataSelector(data => findRecord(data, 'workspace', id) === undefined)
  return async (change: Partial<Workspace>) => {
    if (isGone) throw new UserFacingError(workspacesCopy.gone.body(name))
    await updateWorkspace({id, ...change})
  }
}
