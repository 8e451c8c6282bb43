/**
 * What the app asks of a device: one small interface for each facility. `x.ts` beside this file is
 * the phone's version and `x.web.ts` the browser's; a test hands in a fake of the same type.
 */

/** Strings that survive a restart. Values may be tens of megabytes. */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  removeItem(key: string): Promise<void>
}

/** Short strings that the first frame needs and can't wait for. */
export interface FirstFrameStore {
  getItem(key: string): string | null
  setItem(key: string, value: string): void
  removeItem(key: string): void
}

export interface SecureStoreOptions {
  /** Readable only while the device is unlocked, and never restored on another device. */
  thisDeviceOnly?: boolean
}

/** Secrets. The phone keeps them in its keystore. */
export interface SecureStore {
  getItem(key: string, options?: SecureStoreOptions): Promise<string | null>
  setItem(key: string, value: string, options?: SecureStoreOptions): Promise<void>
  removeItem(key: string, options?: SecureStoreOptions): Promise<void>
}

export interface DeviceCrypto {
  /** A random version-4 UUID in lower case. */
  randomUUID(): string
  randomBytes(count: number): Uint8Array
}

export type BiometricKind = 'fingerprint' | 'face' | 'iris'

export interface BiometricResult {
  success: boolean
  /** The platform's own code when it failed, for example "user_cancel", "lockout", "not_enrolled". */
  error?: string
}

export interface Biometrics {
  hasHardware(): Promise<boolean>
  isEnrolled(): Promise<boolean>
  supportedKinds(): Promise<BiometricKind[]>
  /** Shows the system's prompt, without falling back to the device's passcode. */
  authenticate(prompt: {message: string; cancelLabel: string}): Promise<BiometricResult>
}

export type AuthBrowserResult =
  | {type: 'success'; url: string}
  | {type: 'cancel' | 'dismiss' | 'locked'}

/** The in-app browser in which a provider's sign-in page runs. */
export interface AuthBrowser {
  /** Opens `url` and resolves with the address that began with `redirectUrl`. */
  openAuthSession(url: string, redirectUrl: string): Promise<AuthBrowserResult>
  /** Ends a session that an earlier run of the app left open. */
  completePendingSession(): void
}

/** Addresses that open the app, and addresses that the app opens. */
export interface Links {
  getInitialUrl(): Promise<string | null>
  /** Calls the listener for every address that arrives while the app runs. Returns how to stop. */
  subscribe(listener: (url: string) => void): () => void
  openUrl(url: string): Promise<void>
  /** This app's page in the system's settings. */
  openAppSettings(): Promise<void>
}

export interface DeviceFacts {
  appVersion: string | null
  appBuild: string | null
  osVersion: string | null
  deviceModel: string | null
  /** Host and port of the development server, when there is one. */
  devServerHost: string | null
}

export interface DeviceLocale {
  languageCode: string | null
  languageTag: string
}

export interface DeviceLocales {
  getLocales(): DeviceLocale[]
  /** The time zone of the device's calendar, an IANA name. */
  getCalendarTimeZone(): string | null
}

export interface Haptics {
  selection(): void
  lightImpact(): void
  mediumImpact(): void
  success(): void
  error(): void
  /** The short tick of a key press. */
  keyPress(): void
  /** An entry was right. */
  confirm(): void
  /** An entry was wrong. */
  reject(): void
}

export interface KeepAwake {
  activate(tag: string): void
  deactivate(tag: string): void
}

export type AppStateValue = 'active' | 'background' | 'inactive'

export interface AppStateSource {
  get(): AppStateValue
  subscribe(listener: (state: AppStateValue) => void): () => void
}

export interface Clipboard {
  setText(text: string): Promise<void>
}

export interface AlertButton {
  text: string
  style?: 'default' | 'cancel' | 'destructive'
  onPress?: () => void
}

export interface AlertOptions {
  /** Whether the back key or a tap beside the alert closes it; false unless set. */
  cancelable?: boolean
  /** Called when it was closed that way, without a button. */
  onDismiss?: () => void
}

/** How the browser's dialog is drawn; the phone's system does this itself. */
export interface AlertLook {
  background: string
  ink: string
  muted: string
  border: string
  accent: string
  danger: string
  fontFamily: string
}

/** The system's alert; in the browser a dialog of our own, above every open sheet. */
export type ShowAlert = (
  title: string,
  message?: string,
  buttons?: AlertButton[],
  options?: AlertOptions,
) => void

/** Time as the engines see it, so that a test can run them on a clock of its own. */
export interface Clock {
  now(): number
  setTimeout(callback: () => void, ms: number): unknown
  clearTimeout(timer: unknown): void
}

/** What the system draws around the app. */
export interface SystemBarsProps {
  /** The colour of the status bar's content. */
  content: 'light' | 'dark'
  /** Shown behind the app's own views. */
  background: string
}

/** Tells a browser, and with it a screen reader, in which language the texts are. */
export type SetPageLanguage = (language: string) => void

/** A browser can show the app in several tabs, which share what is stored. A phone runs it once. */
export interface Tabs {
  /** Runs `work` once no other tab runs any under the same name. */
  takeTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result>
  /** Starts this tab anew, with what is stored now. */
  restart(): void
}

/** What only one tab of a browser can have, such as an account's store. */
export interface TabHolder {
  take(): void
  /** Another tab gets it as soon as this has ended. */
  letGo(): Promise<void>
  /** This tab slept, and another one has taken it meanwhile. */
  lose(): void
}

/** Lets the tab that is being used have it. Returns how to give it up for good. */
export type KeepWhileUsed = (name: string, holder: TabHolder) => () => void
