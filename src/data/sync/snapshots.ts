import type {StoreCore} from '../store/core'
import type {
  CalendarEvent,
  Note,
  Task,
  TodayOverview,
  TodayPlan,
  Workspace,
  WorkspaceMember,
} from '../types'

/** One change of one record, as the service announces it. */
export interface SyncChange {
  entityType?: string
  entityId?: string
  eventType?: string
  tombstone?: boolean
  payload?: unknown
  cursor?: string
}

/** The account as a whole; what is missing stays as it is. */
export interface AppSnapshot {
  tasks?: Task[]
  notes?: Note[]
  events?: CalendarEvent[]
  workspaces?: Workspace[]
  todayOverview?: TodayOverview
  todayPlan?: TodayPlan | null
  cursor?: string
  changes?: SyncChange[]
}

export interface WorkspaceSnapshot {
  workspace?: Workspace
  members?: WorkspaceMember[]
  tasks?: Task[]
  events?: CalendarEvent[]
  notes?: Note[]
  cursor?: string
  changes?: SyncChange[]
}

export interface Snapshots {
  applyAppSnapshot: (snapshot: AppSnapshot) => void
  applyWorkspaceSnapshot: (snapshot: WorkspaceSnapshot) => void
  applySyncEvent: (change: SyncChange) => void
  applySyncChanges: (batch: {changes?: SyncChange[]; cursor?: string}) => void
  /** Keeps the position in the stream of changes when it is one. */
  storeCursor: (cursor: unknown) => void
}

export function createSnapshots(core: StoreCore): Snapshots {
  const storeCursor: Snapshots['storeCursor'] = cursor => {
    if (typeof cursor === 'string' && cursor) core.update({cursor})
  }
  return {
    applyAppSnapshot: ({cursor}) => storeCursor(cursor),
    applyWorkspaceSnapshot: ({cursor}) => storeCursor(cursor),
    applySyncEvent: ({cursor}) => storeCursor(cursor),
    applySyncChanges: ({cursor}) => storeCursor(cursor),
    storeCursor,
  }
}
