import {useAuth} from '@/auth/AuthProvider'
import type {CalendarEvent, Note, Task, Workspace} from '@/data/types'
import {resolveSearchResults, type SearchKind} from './results'

/** Searches in every project. What is on the device is shown as it is there. */
export function useSmartSearch<Item extends CalendarEvent | Task | Note>(
  kind: SearchKind<Item>,
  findStored: (id: string) => Item | undefined,
  workspaces: readonly Workspace[],
) {
  const {apiFetch} = useAuth()
  return async (query: string) => {
    const reply = await kind.request(apiFetch, {query, workspaceId: null, limit: 20})
    return resolveSearchResults(kind, reply, findStored, workspaces)
  }
}
