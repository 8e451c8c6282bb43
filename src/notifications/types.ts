export interface NotificationRecord {
  id: string
  /** "upcoming", "reminder", "conflict", "overdue", "ai", "system" … */
  type: string
  title: string
  message: string
  /** ISO timestamp; empty if the service sent none. */
  timestamp: string
  isRead: boolean
  /** "task", "event", "note", "ai" … */
  sourceType?: string | null
  sourceId?: string | null
  data?: Record<string, unknown> | null
  /** IDs of duplicates merged into this notification. They are marked as read together with it. */
  duplicateIds?: readonly string[]
}

/** A notification that came over the realtime socket while the app was open. */
export interface RealtimeArrival {
  notificationId: string
  /** Counts the arrivals since the list was created, starting at 1. */
  sequence: number
}

export interface NotificationList {
  /** Newest first. */
  notifications: readonly NotificationRecord[]
  unreadCount: number
  /** True only while the user waits for the list, not during a refresh in the background. */
  isLoading: boolean
  isLoadingMore: boolean
  hasMore: boolean
  hasError: boolean
  hasLoaded: boolean
  isRealtimeConnected: boolean
  realtimeArrival: RealtimeArrival | null
  /** Loads the list unless it is up to date. Like the other functions here, it never rejects. */
  ensureLoaded: (showLoading?: boolean) => Promise<void>
  loadMore: () => Promise<void>
  refresh: (showLoading?: boolean) => Promise<void>
  markAsRead: (id: string) => Promise<void>
  markAllAsRead: () => Promise<void>
}
