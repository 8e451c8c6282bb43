import type {StoreCore} from '../store/core'
import type {ConflictKind} from '../types'

export interface ConflictResolution {
  openSyncConflict: (kind: ConflictKind, entityId: string) => void
  closeSyncConflict: () => void
  retrySyncConflictLoad: () => void
  takeRemoteVersion: () => void
  keepLocalVersion: () => Promise<void>
  saveLocalCopy: () => Promise<void>
}

export function createConflictResolution(core: StoreCore): ConflictResolution {
  return {
    openSyncConflict: () => {},
    closeSyncConflict: () => core.update({conflict: null}),
    retrySyncConflictLoad: () => {},
    takeRemoteVersion: () => {},
    keepLocalVersion: async () => {},
    saveLocalCopy: async () => {},
  }
}
