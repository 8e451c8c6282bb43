/** Mocks of the native modules. */
import '@shopify/flash-list/jestSetup'
import {
  device as mockDevice,
  getTestEnvironment as mockGetTestEnvironment,
  type TappedNotification,
} from './device'

jest.mock('expo-sqlite/kv-store', () => {
  const {SQLiteStorage} = jest.requireActual<typeof import('../stubs/kvStore')>('../stubs/kvStore')
  return {
    SQLiteStorage: class extends SQLiteStorage {
      override readonly values = mockDevice.stored
    },
  }
})

jest.mock('expo-secure-store', () => ({
  getItemAsync: async (key: string) => mockDevice.secrets.get(key) ?? null,
  setItemAsync: async (key: string, value: string) => void mockDevice.secrets.set(key, value),
  deleteItemAsync: async (key: string) => void mockDevice.secrets.delete(key),
}))

jest.mock('expo-crypto', () => jest.requireActual<object>('../stubs/crypto'))

jest.mock('expo-local-authentication', () => ({
  AuthenticationType: {FINGERPRINT: 1, FACIAL_RECOGNITION: 2, IRIS: 3},
  SecurityLevel: {BIOMETRIC_STRONG: 3},
  hasHardwareAsync: async () => false,
  getEnrolledLevelAsync: async () => 0,
  supportedAuthenticationTypesAsync: async () => [],
}))

jest.mock('expo-localization', () => {
  const getLocales = () => mockDevice.locales
  const subscribe = (listener: () => void) => {
    mockDevice.localeListeners.add(listener)
    return () => void mockDevice.localeListeners.delete(listener)
  }
  return {
    getLocales,
    useLocales: () =>
      (require('react') as typeof import('react')).useSyncExternalStore(subscribe, getLocales),
    getCalendars: () => [{timeZone: 'Europe/Berlin', uses24hourClock: true, firstWeekday: 2}],
  }
})

jest.mock('expo-linking', () => ({
  ...jest.requireActual<typeof import('expo-linking')>('expo-linking'),
  createURL: (path: string) => `tandeomobile://${path}`,
  getInitialURL: async () => mockDevice.initialUrl,
  getLinkingURL: () => mockDevice.initialUrl,
  addEventListener(_type: string, listener: (event: {url: string}) => void) {
    mockDevice.linkListeners.add(listener)
    return {remove: () => mockDevice.linkListeners.delete(listener)}
  },
}))

jest.mock('expo-web-browser', () => ({
  /** Simulates signing in on the provider's page. Android delivers the final URL twice. */
  async openAuthSessionAsync(page: string) {
    const {call} = mockGetTestEnvironment().service
    const url = new URL(page).searchParams.get('url')
    const answer = {url, choice: 'allow', account: 'vera@example.com'}
    const {headers} = call('POST', '/provider-sign-in', answer)
    const callbackUrl = headers!.location!
    const reply = call('GET', callbackUrl)
    // Linking a provider to an account requires a confirmation first.
    const asksToConfirm = String(reply.body).includes('name="choice"')
    const last = asksToConfirm ? call('POST', callbackUrl, {choice: 'allow'}) : reply
    const address = JSON.parse(/const url = (".*")/.exec(String(last.body))![1]!) as string
    mockDevice.linkListeners.forEach(listener => listener({url: address}))
    return {type: 'success', url: address}
  },
  maybeCompleteAuthSession() {},
}))

jest.mock('expo-notifications', () => ({
  AndroidImportance: {MAX: 7},
  SchedulableTriggerInputTypes: {DATE: 'date'},
  setNotificationHandler() {},
  getPermissionsAsync: async () => ({status: 'granted'}),
  requestPermissionsAsync: async () => ({status: 'granted'}),
  setNotificationChannelAsync: async () => {},
  setNotificationCategoryAsync: async (identifier: string, actions: object[]) =>
    void mockDevice.categories.set(identifier, {identifier, actions}),
  getNotificationCategoriesAsync: async () => [...mockDevice.categories.values()],
  scheduleNotificationAsync: async () => {},
  getAllScheduledNotificationsAsync: async () => [],
  cancelScheduledNotificationAsync: async () => {},
  dismissNotificationAsync: async () => {},
  addNotificationResponseReceivedListener(listener: (tap: TappedNotification) => void) {
    mockDevice.tapListeners.add(listener)
    return {remove: () => mockDevice.tapListeners.delete(listener)}
  },
  getLastNotificationResponse: () => mockDevice.initialTap,
  clearLastNotificationResponse: () => void (mockDevice.initialTap = null),
}))

jest.mock('react-native-webview', () => {
  const {createElement, useImperativeHandle} = jest.requireActual<typeof import('react')>('react')
  const {answerAsPage} = jest.requireActual<typeof import('./notePage')>('./notePage')
  return {
    WebView({ref, ...props}: import('./notePage').PageProps) {
      useImperativeHandle(ref, () => ({
        requestFocus() {},
        injectJavaScript: (script: string) => answerAsPage(script, props),
      }))
      return createElement('WebView', props)
    },
  }
})
