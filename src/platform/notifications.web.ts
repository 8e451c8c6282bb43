import {getTestStub} from './testStubs.web'
import type {
  LoadNotifications,
  LocalNotification,
  NotificationCategory,
  NotificationPermission,
  NotificationPresentation,
  NotificationTap,
} from './types'

/**
 * A browser page gets no notifications. `tandeoTestStubs.notifications` on the window lets a test play
 * a phone that does: it says what the user and the push service answer, and shows what the app did.
 * The window's events "notification-arrival" and "notification-tap" carry what happens on the phone.
 */
interface NotificationsStub {
  permission?: NotificationPermission
  /** What the user says when asked. */
  answer?: NotificationPermission
  pushToken?: string
  lastTap?: NotificationTap | null
  categories?: NotificationCategory[]
  scheduled?: (LocalNotification & {id: string; date: string})[]
  /** How often the user was asked. */
  requests?: number
  /** How the last arrival was presented. */
  presented?: NotificationPresentation
}

let scheduledSoFar = 0

/** Resolves with null unless a test has put its phone on the window. */
export const loadNotifications: LoadNotifications = async () => {
  const phone = getTestStub<NotificationsStub>('notifications')
  if (!phone) return null
  const getPermission = async () => phone.permission ?? 'undetermined'
  let present: ((data: Record<string, unknown>) => NotificationPresentation) | undefined
  window.addEventListener('notification-arrival', event => {
    phone.presented = present?.((event as CustomEvent<Record<string, unknown>>).detail)
  })
  window.addEventListener('notification-tap', event => {
    phone.lastTap = (event as CustomEvent<NotificationTap>).detail
  })
  return {
    setPresentation: rule => void (present = rule),
    getPermission,
    async requestPermission() {
      phone.requests = (phone.requests ?? 0) + 1
      if (phone.permission !== 'granted') phone.permission = phone.answer ?? 'denied'
      return getPermission()
    },
    setChannel: async () => {},
    async setCategory(category) {
      const others = (phone.categories ?? []).filter(({id}) => id !== category.id)
      phone.categories = [...others, category]
    },
    getCategories: async () =>
      (phone.categories ?? []).map(({id, actions}) => ({
        id,
        actionIds: actions.map(action => action.id),
      })),
    async schedule({title, body, data, categoryId, date}) {
      const id = `scheduled-${++scheduledSoFar}`
      const notification = {id, title, body, data, categoryId, date: date.toISOString()}
      phone.scheduled = [...(phone.scheduled ?? []), notification]
    },
    getScheduled: async () => phone.scheduled ?? [],
    async cancelScheduled(id) {
      phone.scheduled = phone.scheduled?.filter(notification => notification.id !== id)
    },
    getPushToken: async () => phone.pushToken ?? null,
    onTap(listener) {
      const hear = (event: Event) => listener((event as CustomEvent<NotificationTap>).detail)
      window.addEventListener('notification-tap', hear)
      return () => window.removeEventListener('notification-tap', hear)
    },
    getLastTap: () => phone.lastTap ?? null,
    finishTap: () => void (phone.lastTap = null),
  }
}
