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
  /** Where the realtime connection leads, for whoever looks for its faults. */
  socketUrl: string
  appState: AppStateSource
  clock: Clock
}

const PAGE_SIZE = 20
/** A list this old is loaded again when nobody tells of news meanwhile. */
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
const numberOr = (value: unknown, otherwise: number) =>
  typeof value === 'number' && Number.isFinite(value) ? value : otherwise

/** Only without an id it is none; whatever else is missing just isn't shown. */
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

/** One signed-in user's notifications, from `start` to its end. */
export function createNotificationList({
  subscribeRealtime,
  socketUrl,
  appState,
  clock,
  ...surroundings
}: NotificationListDependencies) {
  const apiFetch = withTimeout(surroundings.apiFetch)
  const {get, set, subscribe} = createStore(empty)
  /** How many the service has, and the last page of them that was read. */
  let total = 0
  let page = 0
  let loadedAt = 0
  let arrivals = 0
  let arrivalsShown = 0
  const knownIds = new Set<string>()
  const beingRead = new Set<string>()
  let isReadingAll = false
  /** Rises with every read mark that begins or ends: a page that was on its way is out of date. */
  let readMarkVersion = 0
  /** Rises with every count from the service, which holds over what was counted here. */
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
  const isMarking = () => isReadingAll || beingRead.size > 0

  // Pages

  /** Resolves with whether the page was still wanted. */
  async function loadPage(wanted: number): Promise<boolean> {
    const before = {arrivals, readMarkVersion, isMarking: isMarking()}
    const isOutdated = () =>
      before.isMarking || isMarking() || readMarkVersion !== before.readMarkVersion
    const currentDate = encodeURIComponent(new Date(clock.now()).toISOString())
    let reply: unknown
    try {
      reply = await apiFetch(
        `/notifications?page=${wanted}&limit=${PAGE_SIZE}&currentDate=${currentDate}`,
      )
    } catch (error) {
      if (isOutdated()) return false
      throw error
    }
    if (isOutdated()) return false
    // An empty reply, or one without a list, is an empty page.
    const content = reply ?? {}
    if (!isRecord(content)) throw new TypeError('The reply holds no notifications')

    const listed: unknown[] = Array.isArray(content.notifications) ? content.notifications : []
    const received = listed.flatMap(value => readNotification(value) ?? [])
    const collapsed = mergeNotifications([], received)
    for (const {id} of received) knownIds.add(id)
    page = Math.max(page, numberOr(content.page, wanted))
    const notifications = mergeNotifications(get().notifications, collapsed)
    const hiddenUnread = countUnread(received) - countUnread(collapsed)
    // An empty page is the last one, however many the service has counted.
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

  /** The connection tells only what is new, so nobody else would bring what is missing. */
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
    // The end of the list is still there, and asks for the same page again.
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

  /** Marks at once, and takes the marks back when the service refuses them. */
  async function markReadOptimistically(
    marked: readonly NotificationRecord[],
    unreadCount: number,
    countBack: (now: number) => number,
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
        unreadCount: remoteCountVersion === countsBefore ? countBack(now) : now,
      })
    }
    end()
    readMarkVersion += 1
    await refreshWhenIdle()
  }

  async function markAsRead(id: string) {
    const record = get().notifications.find(one => one.id === id)
    if (!record || record.isRead || isReadingAll || beingRead.has(id)) return
    beingRead.add(id)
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
      () => beingRead.delete(id),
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

  // What the service tells by itself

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

  /** Loads the list and follows the connection. Returns how to stop. */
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
    // A connection that stands already says so at once. While there is none, nobody tells the news.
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
