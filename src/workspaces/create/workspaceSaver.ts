import type {DataOperations} from '@/data/context'
import type {CalendarEvent, Task, Workspace} from '@/data/types'

export interface NewProject {
  workspace: Partial<Workspace>
  /** Their IDs are only used here to tell them apart; the store assigns new ones. */
  tasks: readonly Partial<Task>[]
  events: readonly Partial<CalendarEvent>[]
}

type Store = Pick<
  DataOperations,
  'createWorkspace' | 'updateWorkspace' | 'createTask' | 'createEvent'
>

/**
 * Returns a function that stores a workspace with its tasks and events. A retry after an error doesn't
 * create anything twice and sends only what has changed since.
 */
export function createWorkspaceSaver(store: Store) {
  let stored: {id: string; workspace: Partial<Workspace>} | null = null
  const storedDrafts = new Set<string>()

  async function storeWorkspace(workspace: Partial<Workspace>): Promise<string> {
    if (!stored) {
      const {id} = await store.createWorkspace(workspace)
      stored = {id, workspace}
    } else if (stored.workspace !== workspace) {
      await store.updateWorkspace({...workspace, id: stored.id})
      stored.workspace = workspace
    }
    return stored.id
  }

  async function storeDrafts<Draft extends {id?: string}>(
    drafts: readonly Draft[],
    create: (draft: Omit<Draft, 'id'>) => Promise<unknown>,
  ) {
    for (const {id, ...draft} of drafts) {
      if (storedDrafts.has(id!)) continue
      await create(draft)
      storedDrafts.add(id!)
    }
  }

  return async ({workspace, tasks, events}: NewProject): Promise<void> => {
    const workspaceId = await storeWorkspace(workspace)
    await storeDrafts(tasks, task => store.createTask({...task, workspaceId}))
    await storeDrafts(events, event => store.createEvent({...event, workspaceId}))
  }
}
