/*
 * Sends smart-search queries as JSON in POST requests, with one endpoint each for events, tasks,
 * notes and workspaces. The caller supplies apiFetch, and the raw result of that call is returned
 * without being read here.
 */
import type {ApiFetch} from '@/auth/types'

interface SmartSearchOptions {
  query?: string
  /** Used if `query` is missing. */
  search?: string
  /** Null searches all projects. */
  workspaceId?: string | null
  /** Maximum number of results. */
  limit?: number
}

/** Requests an AI search by meaning. */
const smartSearch = (path: string, apiFetch: ApiFetch, body: SmartSearchOptions) =>
  apiFetch(path, {method: 'POST', body: JSON.stringify(body)})

/**
 * An empty query still wins over search, because ?? falls back only on null or undefined.
 */
const createSmartSearchRequest =
  (path: string) =>
  (apiFetch: ApiFetch, {query, search, workspaceId, limit}: SmartSearchOptions = {}) =>
    smartSearch(path, apiFetch, {query: query ?? search, workspaceId, limit})

export type SmartSearchRequest = ReturnType<typeof createSmartSearchRequest>

export const smartSearchEvents = createSmartSearchRequest('/events/smart-search')
export const smartSearchTasks = createSmartSearchRequest('/tasks/smart-search')
export const smartSearchNotes = createSmartSearchRequest('/notes/smart-search')

/**
 * A workspaceId passed here is ignored and never reaches the request body.
 */
export const smartSearchWorkspaces = (
  apiFetch: ApiFetch,
  {query, search, limit}: SmartSearchOptions = {},
) => smartSearch('/workspaces/smart-search', apiFetch, {query: query ?? search, limit})
