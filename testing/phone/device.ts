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

/** Provided by environment.js. These objects don't use the modules that Jest mocks. */
interface TestEnvironment {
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
  initialUrl: null as string | null,
  linkListeners: new Set<(event: {url: string}) => void>(),
  /** The tap on a notification with which the app is opened. */
  initialTap: null as TappedNotification | null,
  tapListeners: new Set<(tap: TappedNotification) => void>(),
  appStateListeners: new Set<(state: AppStateStatus) => void>(),
  /** The system's languages, preferred first. */
  locales: [toLocale('en-GB')],
  localeListeners: new Set<() => void>(),
  /** Notification categories, which define the buttons. */
  categories: new Map<string, object>(),
  /** Open alerts, the last one on top. */
  alerts: [] as ShownAlert[],
})

const shared = globalThis as unknown as {
  testEnvironment: TestEnvironment
  phone?: ReturnType<typeof createDevice>
}

/** Each app start loads all modules again, but uses the same device. */
export const device = (shared.phone ??= createDevice())
/** Only available while a test runs. */
export const getTestEnvironment = () => shared.testEnvironment
