import {isRecord} from '@/auth/api/errors'
import {withTimeout} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import {
  recordRealtimeDiagnosticEvent,
  updateRealtimeDiagnostic,
} from '@/data/sync/realtimeDiagnostics'
import {createRetryScheduler} from '@/platform/createRetryScheduler'
import {createStore} from '@/platform/createStore'
import type {AppStateSource, Clock} from '@/platform/types'
import {getNotificationIds, mergeNotifications} from './mergeNotifications'
import {areTaskRunNotificationsSemanticDuplicates} from './payloads'
import type {NotificationList, NotificationRecord} from './types'

type ListState = Omit<
  NotificationList,
  'ensureLoaded' | 'loadMore' | 'refresh' | 'markAsRead' | 'markAllAsRead'
>

interface NotificationListDependencies {
  apiFetch: ApiFetch
  subscribeRealtime: (event: string, handler: (...args: unknown[]) => void) => () => void
  /** URL of the socket, shown in the realtime diagnostics. */
  socketUrl: string
  appState: AppStateSource
  clock: Clock
}

const PAGE_SIZE = 20
/** Without a socket connection, a list that is older than this is loaded again. */
const STALE_MS = 30_000

const empty: ListState = {
  notifications: [],
  unreadCount: 0,
  isLoading: false,
  isLoadingMore: false,
  hasMore: false,
  hasError: false,
  hasLoaded: false,
  isRealtimeConnected: false,
  realtimeArrival: null,
}

const text = (value: unknown) => (typeof value === 'string' ? value : '')
const numberOr = (value: unknown, fallback: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : fallback

/**
 * Parses a notification. Returns undefined if it has no ID; other missing fields are left empty.
 */
function readNotification(value: unknown): NotificationRecord | undefined {
  if (!isRecord(value) || !text(value.id)) return undefined
  return {
    id: text(value.id),
    type: text(value.type),
    title: text(value.title),
    message: text(value.message),
    timestamp: text(value.timestamp),
    isRead: value.isRead === true,
    sourceType: text(value.sourceType) || null,
    sourceId: text(value.sourceId) || null,
    data: isRecord(value.data) ? value.data : null,
  }
}

const countUnread = (records: readonly NotificationRecord[]) =>
  records.filter(({isRead}) => !isRead).length

/** Holds the notifications of one signed-in user. `start` loads them and keeps them up to date. */
export function createNotificationList({
  subscribeRealtime,
  socketUrl,
  appState,
  clock,
  ...dependencies
}: NotificationListDependencies) {
  const apiFetch = withTimeout(dependencies.apiFetch)
  const {get, set, subscribe} = createStore(empty)
  /** Number of notifications on the service. `page` is the last page that was loaded. */
  let total = 0
  let page = 0
  let loadedAt = 0
  let arrivals = 0
  let arrivalsShown = 0
  const knownIds = new Set<string>()
  const markingIds = new Set<string>()
  let isReadingAll = false
  /** Incremented when a read mark starts or ends. A page requested before that is stale. */
  let readMarkVersion = 0
  /** Incremented with each unread count from the service, which replaces the local count. */
  let remoteCountVersion = 0
  let refreshing: Promise<void> | undefined
  let isStarted = false

  const change = (patch: Partial<ListState>) => {
    const next = {...get(), ...patch}
    set({...next, hasMore: next.notifications.length < total})
  }
  const applyRemoteUnreadCount = (unreadCount: number) => {
    remoteCountVersion += 1
    change({unreadCount: Math.max(0, unreadCount)})
  }
  const isMarking = () => isReadingAll || markingIds.size > 0

  // Pages

  /** Returns false if the response is stale. */
  async function loadPage(requestedPage: number): Promise<boolean> {
    const before = {arrivals, readMarkVersion, isMarking: isMarking()}
    const isOutdated = () =>
      before.isMarking || isMarking() || readMarkVersion !== before.readMarkVersion
    const currentDate = encodeURIComponent(new Date(clock.now()).toISOString())
    let reply: unknown
    try {
      reply = await apiFetch(
        `/notifications?page=${requestedPage}&limit=${PAGE_SIZE}&currentDate=${currentDate}`,
      )
    } catch (error) {
      if (isOutdated()) return false
      throw error
    }
    if (isOutdated()) return false
    const content = reply ?? {}
    if (!isRecord(content)) throw new TypeError('The reply holds no notifications')
    const listed: unknown[] | null = Array.isArray(content.notifications)
      ? content.notifications
      : null
    // Without a list, the first page is empty: the account has no notifications. A later page is requested again.
    if (!listed && requestedPage > 1) return false

    const received = (listed ?? []).flatMap(value => readNotification(value) ?? [])
    const collapsed = mergeNotifications([], received)
    for (const {id} of received) knownIds.add(id)
    page = Math.max(page, numberOr(content.page, requestedPage))
    const notifications = mergeNotifications(get().notifications, collapsed)
    const hiddenUnread = countUnread(received) - countUnread(collapsed)
    // An empty page is the last one, whatever total the service reports.
    total =
      received.length === 0
        ? notifications.length
        : Math.max(
            total,
            numberOr(content.total, notifications.length) -
              (received.length - collapsed.length) +
              (arrivals - before.arrivals),
          )
    change({notifications})
    applyRemoteUnreadCount(numberOr(content.unreadCount, countUnread(notifications)) - hiddenUnread)
    return true
  }

  /** Retries failed loads, because the socket only delivers new notifications. */
  const retries = createRetryScheduler(() => void refresh(), clock)

  async function loadFirstPage() {
    try {
      if (!(await loadPage(1))) return
      loadedAt = clock.now()
      change({hasLoaded: true, hasError: false})
      retries.reset()
    } catch {
      change({hasError: true})
      if (isStarted) retries.scheduleRetry()
    }
  }

  async function refresh(showLoading = false) {
    if (showLoading) change({isLoading: true})
    refreshing ??= loadFirstPage().finally(() => {
      refreshing = undefined
    })
    await refreshing
    if (showLoading) change({isLoading: false})
  }

  async function ensureLoaded(showLoading = true) {
    const {hasLoaded, isRealtimeConnected} = get()
    const isStale = !isRealtimeConnected && clock.now() - loadedAt > STALE_MS
    if (!hasLoaded || isStale) await refresh(showLoading)
  }

  async function loadMore() {
    const {hasLoaded, isLoadingMore, hasMore} = get()
    if (!hasLoaded || isLoadingMore || !hasMore) return
    change({isLoadingMore: true})
    // After an error, scrolling to the end requests the same page again.
    await loadPage(page + 1).catch(() => {})
    change({isLoadingMore: false})
  }

  async function refreshWhenIdle() {
    if (isMarking()) return
    await refreshing
    if (!isMarking()) await refresh()
  }

  // Read marks

  const setRead = (ids: ReadonlySet<string>, isRead: boolean) =>
    get().notifications.map(record => (ids.has(record.id) ? {...record, isRead} : record))

  /**
   * Optimistic update: marks notifications as read at once, and rolls back if the request fails.
   */
  async function markReadOptimistically(
    marked: readonly NotificationRecord[],
    unreadCount: number,
    rollBackCount: (now: number) => number,
    send: () => Promise<unknown>,
    end: () => void,
  ) {
    const ids = new Set(marked.map(({id}) => id))
    const countsBefore = remoteCountVersion
    readMarkVersion += 1
    change({notifications: setRead(ids, true), unreadCount})
    try {
      await send()
    } catch {
      const now = get().unreadCount
      change({
        notifications: setRead(ids, false),
        unreadCount: remoteCountVersion === countsBefore ? rollBackCount(now) : now,
      })
    }
    end()
    readMarkVersion += 1
    await refreshWhenIdle()
  }

  async function markAsRead(id: string) {
    const record = get().notifications.find(one => one.id === id)
    if (!record || record.isRead || isReadingAll || markingIds.has(id)) return
    markingIds.add(id)
    await markReadOptimistically(
      [record],
      Math.max(0, get().unreadCount - 1),
      now => now + 1,
      () =>
        Promise.all(
          getNotificationIds(record).map(each =>
            apiFetch(`/notifications/read/${encodeURIComponent(each)}`, {method: 'POST'}),
          ),
        ),
      () => markingIds.delete(id),
    )
  }

  async function markAllAsRead() {
    if (isMarking()) return
    isReadingAll = true
    const {notifications, unreadCount} = get()
    await markReadOptimistically(
      notifications.filter(({isRead}) => !isRead),
      0,
      now => Math.max(now, unreadCount),
      () => apiFetch('/notifications/read-all', {method: 'POST'}),
      () => (isReadingAll = false),
    )
  }

  // Socket events

  function addRealtimeNotification({notification, unreadCount}: Record<string, unknown>) {
    const record = readNotification(notification)
    if (!record || knownIds.has(record.id)) return
    knownIds.add(record.id)
    const {notifications} = get()
    const merged = mergeNotifications(notifications, [record])
    const duplicate = notifications.find(other =>
      areTaskRunNotificationsSemanticDuplicates(record, other),
    )
    if (duplicate) {
      const isNews = duplicate.isRead && !record.isRead
      change({notifications: merged, unreadCount: get().unreadCount + Number(isNews)})
      return
    }
    arrivals += 1
    total += 1
    change({notifications: merged})
    if (typeof unreadCount === 'number') applyRemoteUnreadCount(unreadCount)
    if (appState.get() !== 'active') return
    arrivalsShown += 1
    change({realtimeArrival: {notificationId: record.id, sequence: arrivalsShown}})
  }

  const events: Record<string, (payload: Record<string, unknown>) => void> = {
    'notifications:new': addRealtimeNotification,
    'notifications:unread-count': ({unreadCount}) => {
      if (typeof unreadCount === 'number') applyRemoteUnreadCount(unreadCount)
    },
    'notifications:read': ({notificationId, unreadCount}) => {
      if (typeof notificationId !== 'string') return
      change({notifications: setRead(new Set([notificationId]), true)})
      if (typeof unreadCount === 'number') applyRemoteUnreadCount(unreadCount)
    },
    'notifications:read-all': ({unreadCount}) => {
      change({notifications: get().notifications.map(record => ({...record, isRead: true}))})
      applyRemoteUnreadCount(numberOr(unreadCount, 0))
    },
  }

  /** Loads the list and subscribes to socket events. Returns a cleanup function. */
  function start() {
    isStarted = true
    let mayHaveMissed = false
    const report = (patch: Parameters<typeof updateRealtimeDiagnostic>[1]) =>
      updateRealtimeDiagnostic('notifications', {url: socketUrl, ...patch})
    report({status: 'connecting', lastEvent: null, error: null})
    void refresh()
    const subscriptions = [
      ...Object.entries(events).map(([event, handle]) =>
        subscribeRealtime(event, payload => {
          recordRealtimeDiagnosticEvent('notifications', event)
          if (isRecord(payload)) handle(payload)
          else handle({})
        }),
      ),
      subscribeRealtime('connect', () => {
        report({status: 'connected'})
        recordRealtimeDiagnosticEvent('notifications', 'connect')
        change({isRealtimeConnected: true})
        if (mayHaveMissed) void refreshWhenIdle()
      }),
      subscribeRealtime('disconnect', () => {
        report({status: 'disconnected', lastEvent: 'disconnect'})
        change({isRealtimeConnected: false})
      }),
      subscribeRealtime('connect_error', error => {
        const reason = error instanceof Error ? error.message : String(error)
        report({status: 'error', lastEvent: 'connect_error', error: reason})
        change({isRealtimeConnected: false})
      }),
    ]
    // An open connection reports `connect` at once. After a later `connect`, notifications may have
    // been missed.
    void Promise.resolve().then(() => (mayHaveMissed = true))
    return () => {
      isStarted = false
      retries.stop()
      subscriptions.forEach(stop => stop())
      report({status: 'idle', url: null, lastEvent: null, error: null})
    }
  }

  return {
    get,
    subscribe,
    start,
    operations: {ensureLoaded, loadMore, refresh, markAsRead, markAllAsRead},
  }
}
