import type {NotificationRecord} from './types'

interface NotificationKind {
  tab: 'events' | 'system'
  /** True if something failed or is overdue. Shown in red and first within its day. */
  isDanger?: boolean
}

/**
 * Notification types that the app knows. The service may send others, which are shown on the events
 * tab.
 */
const KINDS = {
  upcoming: {tab: 'events'},
  reminder: {tab: 'events'},
  conflict: {tab: 'events', isDanger: true},
  overdue: {tab: 'events', isDanger: true},
  ai: {tab: 'system'},
  system: {tab: 'system'},
} satisfies Record<string, NotificationKind>

export type NotificationType = keyof typeof KINDS

type Typed = Pick<NotificationRecord, 'type'>

export const isKnownType = (type: string): type is NotificationType => Object.hasOwn(KINDS, type)

const getKind = ({type}: Typed): NotificationKind =>
  isKnownType(type) ? KINDS[type] : {tab: 'events'}

export const getNotificationTab = (notification: Typed) => getKind(notification).tab

export const isDangerNotification = (notification: Typed) => getKind(notification).isDanger === true

// Values of `kind` in a notification's payload
export const TASK_HELP_NOTIFICATION_KIND = 'TASK_HELP_RUN_STATUS'
export const PAYLOAD_KINDS = {
  projectUpdate: 'pm-project-update',
  dailyReport: 'daily-report',
} as const
