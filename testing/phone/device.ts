/** What a phone keeps and knows, whether the app runs or not. */
import type {AlertButton, AppStateStatus} from 'react-native'
import type {PhoneService} from './service'

/** What the system tells of a notification that somebody has tapped. */
export interface TappedNotification {
  actionIdentifier: string
  notification: {request: {identifier: string; content: {data: object}}}
}

interface ShownAlert {
  title: string
  buttons: AlertButton[]
}

/** Handed in by the environment, from outside of what Jest replaces. */
interface Outside {
  service: PhoneService
  fetch: typeof fetch
  WebSocket: typeof WebSocket
}

export const toLocale = (languageTag: string) => ({
  languageTag,
  languageCode: languageTag.slice(0, 2),
})

const createDevice = () => ({
  stored: new Map<string, string>(),
  secrets: new Map<string, string>(),
  /** The link that starts the app. */
  startLink: null as string | null,
  linkListeners: new Set<(event: {url: string}) => void>(),
  startTap: null as TappedNotification | null,
  tapListeners: new Set<(tap: TappedNotification) => void>(),
  /** Whoever wants to know whether the app is in front. */
  stateListeners: new Set<(state: AppStateStatus) => void>(),
  /** The system's languages, the preferred one first. */
  locales: [toLocale('en-GB')],
  localeListeners: new Set<() => void>(),
  /** The buttons that notifications can have. */
  categories: new Map<string, object>(),
  /** The last one lies on top. */
  alerts: [] as ShownAlert[],
})

const shared = globalThis as unknown as {
  outside: Outside
  phone?: ReturnType<typeof createDevice>
}

/** Each start of the app loads all modules anew, and finds the same phone. */
export const device = (shared.phone ??= createDevice())
/** Stands only once the test itself runs. */
export const getTestEnvironment = () => shared.outside
