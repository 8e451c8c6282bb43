export interface NotificationRecord {
  id: string
  /** "upcoming", "reminder", "conflict", "overdue", "ai", "system" … */
  type: string
  title: string
  message: string
  /** ISO instant; empty when the service gave none. */
  timestamp: string
  isRead: boolean
  /** "task", "event", "note", "ai" … */
  sourceType?: string | null
  sourceId?: string | null
  data?: Record<string, unknown> | null
  /** Others that told the same news, and are read together with this one. */
  duplicateIds?: readonly string[]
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
  /** Only while somebody waits for it. */
  isLoading: boolean
  isLoadingMore: boolean
  hasMore: boolean
  hasError: boolean
  hasLoaded: boolean
  isRealtimeConnected: boolean
  realtimeArrival: RealtimeArrival | null
  /** Loads unless the list is fresh. None of these ever rejects. */
  ensureLoaded: (showLoading?: boolean) => Promise<void>
  loadMore: () => Promise<void>
  refresh: (showLoading?: boolean) => Promise<void>
  markAsRead: (id: string) => Promise<void>
  markAllAsRead: () => Promise<void>
}
