import {getHttpStatus} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import {type ActivityItem, getUserActivity, getWorkspaceMemberNamesForAccess} from './api'
import {activityCopy} from './copy'
import {
  type ActivityEntry,
  type ActivityContext,
  getActorName,
  buildActivityEntries,
} from './entries'

export interface ActivityFeedState {
  entries: readonly ActivityEntry[]
  /** "partial": something is missing, and `errorMessage` says what. */
  loadStatus: 'loading' | 'ready' | 'partial' | 'error'
  errorMessage: string | null
  hasMore: boolean
  isLoadingMore: boolean
}

interface FeedFacts extends Omit<ActivityContext, 'memberNames'> {
  apiFetch: ApiFetch
}

/**
 * Returns true if the project was deleted or the user has left it. Its members' names are then
 * unavailable.
 */
const isProjectUnavailable = (error: unknown) => [403, 404].includes(getHttpStatus(error) ?? 0)

/** Loads the activity feed page by page. `facts` returns the current session and store data. */
export function createActivityFeed(facts: () => FeedFacts) {
  const {get, change, subscribe} = createStore<ActivityFeedState>({
    entries: [],
    loadStatus: 'loading',
    errorMessage: null,
    hasMore: false,
    isLoadingMore: false,
  })
  let items: readonly ActivityItem[] = []
  let cursor: string | null = null
  /**
   * The requests of a load are aborted when the next load starts, so that stale responses are
   * ignored.
   */
  let load: AbortController | undefined
  const memberNames = new Map<string, string>()
  const requestedWorkspaceIds = new Set<string>()

  const show = (next: readonly ActivityItem[]) => {
    items = next
    change({entries: buildActivityEntries(items, {...facts(), memberNames})})
  }

  /** Loads the names of unknown people, once per project. Returns whether that has failed. */
  async function loadNames(shown: readonly ActivityItem[], signal: AbortSignal): Promise<boolean> {
    const activityContext = {...facts(), memberNames}
    const itemsWithoutName = shown.filter(
      ({actorUserId}) =>
        actorUserId !== '' &&
        actorUserId !== activityContext.user?.id &&
        getActorName(actorUserId, activityContext) === undefined,
    )
    const missingWorkspaceIds = new Set(
      itemsWithoutName.flatMap(({workspaceId}) =>
        workspaceId && !requestedWorkspaceIds.has(workspaceId) ? [workspaceId] : [],
      ),
    )
    if (missingWorkspaceIds.size === 0) return false
    const results = await Promise.allSettled(
      [...missingWorkspaceIds].map(id =>
        getWorkspaceMemberNamesForAccess(activityContext.apiFetch, id, signal),
      ),
    )
    if (signal.aborted) return false
    for (const id of missingWorkspaceIds) requestedWorkspaceIds.add(id)
    for (const result of results) {
      if (result.status === 'rejected') continue
      for (const [id, name] of result.value) memberNames.set(id, name)
    }
    show(items)
    return results.some(
      result => result.status === 'rejected' && !isProjectUnavailable(result.reason),
    )
  }

  /** Loads the first page. The shown entries stay until it has arrived. */
  async function reload(): Promise<void> {
    load?.abort()
    const {signal} = (load = new AbortController())
    const hadEntries = get().entries.length > 0
    change({errorMessage: null, ...(!hadEntries && {loadStatus: 'loading'})})
    try {
      const page = await getUserActivity(facts().apiFetch, {signal})
      if (signal.aborted) return
      cursor = page.nextCursor
      change({hasMore: cursor !== null})
      show(page.items)
      const lacksNames = await loadNames(page.items, signal)
      // Keep the error of another page that has failed meanwhile.
      if (signal.aborted || get().errorMessage !== null) return
      change({
        loadStatus: lacksNames ? 'partial' : 'ready',
        errorMessage: lacksNames ? activityCopy.membersLoadFailed : null,
      })
    } catch {
      if (signal.aborted) return
      change({
        loadStatus: hadEntries ? 'partial' : 'error',
        errorMessage: activityCopy.loadFailedHint,
      })
    }
  }

  async function loadMore(): Promise<void> {
    if (cursor === null || get().isLoadingMore || !load || load.signal.aborted) return
    const {signal} = load
    change({isLoadingMore: true})
    try {
      const page = await getUserActivity(facts().apiFetch, {before: cursor, signal})
      if (!signal.aborted) {
        cursor = page.nextCursor
        // Set before the entries, because rendering them may request the next page at once.
        change({hasMore: cursor !== null, isLoadingMore: false})
        show([...items, ...page.items])
        // Not awaited: until then, the new entries only lack some names.
        void loadNames(page.items, signal)
      }
    } catch {
      if (!signal.aborted) {
        change({loadStatus: 'partial', errorMessage: activityCopy.loadFailedHint})
      }
    }
    change({isLoadingMore: false})
  }

  return {get, subscribe, reload, loadMore, stop: () => load?.abort()}
}
