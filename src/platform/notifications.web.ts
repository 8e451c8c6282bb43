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
 * Browsers have no native notifications. A test can set `tandeoTestStubs.notifications` on the window to
 * simulate a phone: it contains the responses of the user and the push service, and records what the app
 * does. The window events "notification-arrival" and "notification-tap" simulate what happens on the phone.
 */
interface NotificationsStub {
  permission?: NotificationPermission
  /** The user's response to the permission prompt. */
  answer?: NotificationPermission
  pushToken?: string
  lastTap?: NotificationTap | null
  categories?: NotificationCategory[]
  scheduled?: (LocalNotification & {id: string; date: string})[]
  /** Number of permission prompts shown. */
  requests?: number
  /** How the last notification was presented. */
  presented?: NotificationPresentation
}

let scheduledCount = 0

/** Resolves with null unless a test has set the stub. */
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
      const id = `scheduled-${++scheduledCount}`
      const notification = {id, title, body, data, categoryId, date: date.toISOString()}
      phone.scheduled = [...(phone.scheduled ?? []), notification]
    },
    getScheduled: async () => phone.scheduled ?? [],
    async cancelScheduled(id) {
      phone.scheduled = phone.scheduled?.filter(notification => notification.id !== id)
    },
    getPushToken: async () => phone.pushToken ?? null,
    onTap(listener) {
      const onTapEvent = (event: Event) => listener((event as CustomEvent<NotificationTap>).detail)
      window.addEventListener('notification-tap', onTapEvent)
      return () => window.removeEventListener('notification-tap', onTapEvent)
    },
    getLastTap: () => phone.lastTap ?? null,
    finishTap: () => void (phone.lastTap = null),
  }
}
