export interface NotificationRecord {
  id: string
  type: string
  title: string
  message: string
  /** ISO instant. */
  timestamp: string
  isRead: boolean
  /** "task", "event", "note", "ai" … */
  sourceType?: string | null
  sourceId?: string | null
  data?: Record<string, unknown> | null
}

/** A notification that came over the realtime socket while the app was open. */
export interface RealtimeArrival {
  notificationId: string
  /** 1, 2, 3 … for the life of the list. */
  sequence: number
}

export interface NotificationList {
  /** Newest first. */
  notifications: readonly NotificationRecord[]
  unreadCount: number
  isLoading: boolean
  isLoadingMore: boolean
  hasMore: boolean
  hasError: boolean
  hasLoaded: boolean
  isRealtimeConnected: boolean
  realtimeArrival: RealtimeArrival | null
  ensureLoaded: (showLoading?: boolean) => Promise<void>
  loadMore: () => Promise<void>
  refresh: (showLoading: boolean) => Promise<void>
  markAsRead: (id: string) => Promise<void>
  markAllAsRead: () => Promise<void>
}
