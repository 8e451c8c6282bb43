import {getHttpStatus} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import {type ActivityItem, getUserActivity, getWorkspaceMemberNamesForAccess} from './api'
import {activityCopy} from './copy'
import {
  type ActivityEntry,
  type ActivitySurroundings,
  actorName,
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

interface FeedFacts extends Omit<ActivitySurroundings, 'memberNames'> {
  apiFetch: ApiFetch
}

/** A project that has gone, or that this account has left, names nobody any more. */
const isClosed = (error: unknown) => [403, 404].includes(getHttpStatus(error) ?? 0)

/** What people did, page by page. `facts` gives what holds at the moment. */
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
  /** Everything that a load has asked for ends with the next one, and its answers count no more. */
  let load: AbortController | undefined
  const memberNames = new Map<string, string>()
  const askedWorkspaces = new Set<string>()

  const show = (next: readonly ActivityItem[]) => {
    items = next
    change({entries: buildActivityEntries(items, {...facts(), memberNames})})
  }

  /** Asks each project once who the people are that nobody here knows. Resolves with whether that failed. */
  async function loadNames(shown: readonly ActivityItem[], signal: AbortSignal): Promise<boolean> {
    const around = {...facts(), memberNames}
    const strangers = shown.filter(
      ({actorUserId}) =>
        actorUserId !== '' &&
        actorUserId !== around.user?.id &&
        actorName(actorUserId, around) === undefined,
    )
    const unasked = new Set(
      strangers.flatMap(({workspaceId}) =>
        workspaceId && !askedWorkspaces.has(workspaceId) ? [workspaceId] : [],
      ),
    )
    if (unasked.size === 0) return false
    const answers = await Promise.allSettled(
      [...unasked].map(id => getWorkspaceMemberNamesForAccess(around.apiFetch, id, signal)),
    )
    if (signal.aborted) return false
    for (const id of unasked) askedWorkspaces.add(id)
    for (const answer of answers) {
      if (answer.status === 'rejected') continue
      for (const [id, name] of answer.value) memberNames.set(id, name)
    }
    show(items)
    return answers.some(answer => answer.status === 'rejected' && !isClosed(answer.reason))
  }

  /** From the newest entry on. What is shown stays until the answer is there. */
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
      // A further page may have failed meanwhile, which stays visible.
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
        // Whoever sees the new entries may ask for the next page at once.
        change({hasMore: cursor !== null, isLoadingMore: false})
        show([...items, ...page.items])
        // Without them the new entries only lack some names.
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
