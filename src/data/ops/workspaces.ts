import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'

export type WorkspaceOperations = Pick<
  DataOperations,
  'createWorkspace' | 'updateWorkspace' | 'deleteWorkspace' | 'createWorkspaceFromText'
>

export function createWorkspaceOperations(core: StoreCore): WorkspaceOperations {
  const notYet = async (): Promise<never> => {
    core.requireAuthenticated()
    throw new Error(dataCopy.errors.tryAgain)
  }
  return {
    createWorkspace: notYet,
    updateWorkspace: notYet,
    deleteWorkspace: notYet,
    createWorkspaceFromText: notYet,
  }
}
