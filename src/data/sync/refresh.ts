import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {withoutPendingDelete} from '../model/removal'
import {rebuildTodayOverview} from '../model/overview'
import {applyOutboxToEntities} from '../outbox/project'
import type {StoreCore} from '../store/core'
import type {CalendarEvent, Note, RecordKind, Task, Workspace} from '../types'

export interface Refresh extends Pick<
  DataOperations,
  'refreshAll' | 'refreshEvents' | 'refreshTasks' | 'refreshTask'
> {
  /** What a snapshot of the account leaves out. */
  refreshRecurringOccurrences: () => Promise<void>
  refreshWorkspaceMembers: () => Promise<void>
  refreshNoteSharing: () => Promise<void>
  /** Loads the account once when the realtime connection gives no snapshot. */
  requestFallbackRefresh: () => void
  /** The snapshot has come, so no fallback is needed. */
  markSnapshotReceived: () => void
}

export function createRefresh(core: StoreCore): Refresh {
  const readList = async <Item>(path: string): Promise<Item[]> => {
    const reply = await core.request(path)
    return Array.isArray(reply) ? (reply as Item[]) : []
  }

  async function refreshAll() {
    if (!core.isReady()) await core.hydration()
    const isCurrent = core.guard()
    if (!core.session().isAuthenticated) {
      core.update({tasks: [], notes: [], events: [], workspaces: [], isLoading: false, error: null})
      return
    }
    await core.modules.flush.whenFlushed()
    await core.modules.flush.flushOutbox()
    const mark = core.confirmed.mark()
    try {
      const [tasks, notes, events, workspaces] = await Promise.all([
        readList<Task>('/tasks'),
        readList<Note>('/notes'),
        readList<CalendarEvent>('/events'),
        readList<Workspace>('/workspaces'),
      ])
      if (!isCurrent()) return
      core.update(state => {
        const settle = <Item extends {id: string}>(kind: RecordKind, read: Item[], held: Item[]) =>
          withoutPendingDelete(
            kind,
            applyOutboxToEntities(
              kind,
              core.confirmed.keep(kind, read, held, mark),
              state.outbox,
              core.nowIso(),
            ),
            state.pendingDelete,
          )
        const lists = {
          tasks: settle('task', tasks, state.tasks),
          notes: settle('note', notes, state.notes),
          events: settle('event', events, state.events),
          workspaces: settle('workspace', workspaces, state.workspaces),
        }
        return {
          ...lists,
          todayOverview: rebuildTodayOverview(state, lists, new Date(core.now())),
          error: null,
        }
      })
    } catch (error) {
      if (!isCurrent()) return
      core.update({error: error instanceof Error ? error.message : dataCopy.errors.loadFailed})
    }
    core.update({isLoading: false})
  }

  return {
    refreshAll,
    refreshEvents: refreshAll,
    refreshTasks: refreshAll,
    async refreshTask(taskId) {
      core.requireAuthenticated()
      return (await core.request(`/tasks/${encodeURIComponent(taskId)}`)) as Task
    },
    refreshRecurringOccurrences: async () => {},
    refreshWorkspaceMembers: async () => {},
    refreshNoteSharing: async () => {},
    requestFallbackRefresh: () => void refreshAll(),
    markSnapshotReceived: () => {},
  }
}
