import type {ApiFetch} from '@/auth/types'

interface SmartSearchOptions {
  query?: string
  /** Taken where there is no `query`. */
  search?: string
  /** Null for all of them. */
  workspaceId?: string | null
  /** The largest number of hits. */
  limit?: number
}

/** Asks the service for the records that mean what the query says. */
const smartSearch = (path: string, apiFetch: ApiFetch, body: SmartSearchOptions) =>
  apiFetch(path, {method: 'POST', body: JSON.stringify(body)})

const createSmartSearchRequest =
  (path: string) =>
  (apiFetch: ApiFetch, {query, search, workspaceId, limit}: SmartSearchOptions = {}) =>
    smartSearch(path, apiFetch, {query: query ?? search, workspaceId, limit})

export type SmartSearchRequest = ReturnType<typeof createSmartSearchRequest>

export const smartSearchEvents = createSmartSearchRequest('/events/smart-search')
export const smartSearchTasks = createSmartSearchRequest('/tasks/smart-search')
export const smartSearchNotes = createSmartSearchRequest('/notes/smart-search')

export const smartSearchWorkspaces = (
  apiFetch: ApiFetch,
  {query, search, limit}: SmartSearchOptions = {},
) => smartSearch('/workspaces/smart-search', apiFetch, {query: query ?? search, limit})
