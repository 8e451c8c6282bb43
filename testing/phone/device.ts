/** The simulated phone: its storage and system state, which survive restarts of the app. */
import type {AlertButton, AppStateStatus} from 'react-native'
import type {PhoneService} from './service'

/** The system's event for a tapped notification. */
export interface TappedNotification {
  actionIdentifier: string
  notification: {request: {identifier: string; content: {data: object}}}
}

interface ShownAlert {
  title: string
  buttons: AlertButton[]
}

/** Provided by environment.js, outside the modules that Jest mocks. */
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
  /** The URL with which the app is opened. */
  startLink: null as string | null,
  linkListeners: new Set<(event: {url: string}) => void>(),
  startTap: null as TappedNotification | null,
  tapListeners: new Set<(tap: TappedNotification) => void>(),
  /** Listeners of the app state. */
  stateListeners: new Set<(state: AppStateStatus) => void>(),
  /** The system's languages, preferred first. */
  locales: [toLocale('en-GB')],
  localeListeners: new Set<() => void>(),
  /** Notification categories, which define the buttons. */
  categories: new Map<string, object>(),
  /** Open alerts, the last one on top. */
  alerts: [] as ShownAlert[],
})

const shared = globalThis as unknown as {
  outside: Outside
  phone?: ReturnType<typeof createDevice>
}

/** Each app start loads all modules again, but uses the same device. */
export const device = (shared.phone ??= createDevice())
/** Only available while a test runs. */
export const getTestEnvironment = () => shared.outside
