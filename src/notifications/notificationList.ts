import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import type {NotificationList, NotificationRecord} from './types'

type ListState = Omit<
  NotificationList,
  'ensureLoaded' | 'loadMore' | 'refresh' | 'markAsRead' | 'markAllAsRead'
>

const PAGE_SIZE = 20
/** A list this old is loaded again when somebody looks at it. */
const STALE_MS = 30_000

const isRecord = (value: unknown): value is NotificationRecord => {
  const {id, title, timestamp} = (value ?? {}) as Partial<NotificationRecord>
  return typeof id === 'string' && typeof title === 'string' && typeof timestamp === 'string'
}

/** The account's newest notifications. Loads when it is looked at; the service doesn't call yet. */
export function createNotificationList(apiFetch: ApiFetch, now: () => number) {
  const {get, set, subscribe} = createStore<ListState>({
    notifications: [],
    unreadCount: 0,
    isLoading: false,
    isLoadingMore: false,
    hasMore: false,
    hasError: false,
    hasLoaded: false,
    isRealtimeConnected: false,
    realtimeArrival: null,
  })
  let loadedAt = 0
  let loading: Promise<void> | undefined
  /** Rises with every read mark: a page that was on its way meanwhile is out of date. */
  let marks = 0

  const change = (patch: Partial<ListState>) => set({...get(), ...patch})

  async function load() {
    const marksBefore = marks
    const query = `page=1&limit=${PAGE_SIZE}&currentDate=${encodeURIComponent(new Date(now()).toISOString())}`
    try {
      const reply = (await apiFetch(`/notifications?${query}`)) as Partial<ListState> | undefined
      if (!Array.isArray(reply?.notifications)) throw new Error('The reply holds no notifications')
      loadedAt = now()
      if (marks === marksBefore) {
        const notifications = reply.notifications.filter(isRecord)
        const unreadCount =
          reply.unreadCount ?? notifications.filter(notification => !notification.isRead).length
        change({notifications, unreadCount})
      }
      change({hasLoaded: true, hasError: false})
    } catch {
      change({hasError: true})
    }
  }

  async function refresh(showLoading: boolean) {
    if (showLoading) change({isLoading: true})
    loading ??= load().finally(() => {
      loading = undefined
    })
    await loading
    if (showLoading) change({isLoading: false})
  }

  /** Marks at once and takes the mark back when the service refuses it. */
  async function mark(path: string, marked: readonly NotificationRecord[], markedCount: number) {
    const ids = new Set(marked.map(({id}) => id))
    const setRead = (isRead: boolean) =>
      change({
        notifications: get().notifications.map(one => (ids.has(one.id) ? {...one, isRead} : one)),
        unreadCount: get().unreadCount + (isRead ? -markedCount : markedCount),
      })
    marks++
    setRead(true)
    try {
      await apiFetch(path, {method: 'POST'})
    } catch {
      setRead(false)
    }
    marks++
  }
  const unread = () => get().notifications.filter(({isRead}) => !isRead)

  return {
    get,
    subscribe,
    operations: {
      refresh,
      ensureLoaded: async (showLoading = true) => {
        if (!get().hasLoaded || now() - loadedAt > STALE_MS) await refresh(showLoading)
      },
      loadMore: async () => {},
      markAsRead: async (id: string) => {
        const marked = unread().filter(one => one.id === id)
        if (marked.length === 0) return
        const path = `/notifications/read/${encodeURIComponent(id)}`
        await mark(path, marked, Math.min(1, get().unreadCount))
      },
      markAllAsRead: () => mark('/notifications/read-all', unread(), get().unreadCount),
    },
  }
}
