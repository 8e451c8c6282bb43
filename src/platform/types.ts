import type {ComponentType, Ref} from 'react'

/**
 * Interfaces of the device APIs that the app uses. `x.ts` in this folder implements them for the phone,
 * `x.web.ts` for the browser. Tests pass stubs of the same types.
 */

/** Persistent key-value storage for strings, which may be tens of megabytes long. */
export interface KeyValueStore {
  getItem(key: string): Promise<string | null>
  setItem(key: string, value: string): Promise<void>
  removeItem(key: string): Promise<void>
}

/**
 * Synchronous storage for short strings that the first frame needs or that must be written before the app
 * is killed.
 */
export interface SynchronousStore {
  /** Returns all stored keys. */
  keys(): string[]
  getItem(key: string): string | null
  setItem(key: string, value: string): void
  removeItem(key: string): void
}

export interface SecureStoreOptions {
  /** Readable only while the device is unlocked, and never restored on another device. */
  thisDeviceOnly?: boolean
}

/** Storage for secrets. On the phone it is the system's keystore. */
export interface SecureStore {
  getItem(key: string, options?: SecureStoreOptions): Promise<string | null>
  setItem(key: string, value: string, options?: SecureStoreOptions): Promise<void>
  removeItem(key: string, options?: SecureStoreOptions): Promise<void>
}

export interface DeviceCrypto {
  /** Returns a random version-4 UUID in lower case. */
  randomUUID(): string
  randomBytes(count: number): Uint8Array
}

export type BiometricKind = 'fingerprint' | 'face' | 'iris'

export interface BiometricResult {
  success: boolean
  /** The platform's error code, for example "user_cancel", "lockout", "not_enrolled". */
  error?: string
}

export interface Biometrics {
  hasHardware(): Promise<boolean>
  isEnrolled(): Promise<boolean>
  supportedKinds(): Promise<BiometricKind[]>
  /** Shows the system's biometric prompt without the device passcode as a fallback. */
  authenticate(prompt: {message: string; cancelLabel: string}): Promise<BiometricResult>
}

export type AuthBrowserResult =
  | {type: 'success'; url: string}
  | {type: 'cancel' | 'dismiss' | 'locked'}

/** Opens a provider's sign-in page in an in-app browser. */
export interface AuthBrowser {
  /** Opens `url` and resolves with the URL that the page redirects to, which starts with `redirectUrl`. */
  openAuthSession(url: string, redirectUrl: string): Promise<AuthBrowserResult>
  /** Closes a sign-in session that an earlier run of the app left open. */
  completePendingSession(): void
}

/** Links that open the app, and links that the app opens. */
export interface Links {
  getInitialUrl(): Promise<string | null>
  /**
   * Calls the listener for every link that opens the app while it runs. Returns a function that
   * unsubscribes.
   */
  subscribe(listener: (url: string) => void): () => void
  openUrl(url: string): Promise<void>
  /** Opens the system settings of this app. */
  openAppSettings(): Promise<void>
}

/** Returns a URL that opens this app at `path`, for external pages that redirect back to it. */
export type CreateAppUrl = (path: string, query: Record<string, string>) => string

export interface DeviceFacts {
  appVersion: string | null
  appBuild: string | null
  osVersion: string | null
  deviceModel: string | null
  /** Host and port of the development server; null in a release. */
  devServerHost: string | null
}

export interface DeviceLocale {
  languageCode: string | null
  languageTag: string
}

export interface DeviceLocales {
  getLocales(): DeviceLocale[]
  /** The device's time zone, an IANA name. */
  getCalendarTimeZone(): string | null
}

export interface Haptics {
  selection(): void
  lightImpact(): void
  mediumImpact(): void
  success(): void
  error(): void
  /** Short vibration for a key press. */
  keyPress(): void
  /** Vibration for valid input. */
  confirm(): void
  /** Vibration for invalid input. */
  reject(): void
}

export type AppStateValue = 'active' | 'background' | 'inactive'

export interface AppStateSource {
  get(): AppStateValue
  subscribe(listener: (state: AppStateValue) => void): () => void
}

/** Handles the system killing the app without notice. */
export interface AppTermination {
  /** Storage that is written synchronously and survives the app's end. */
  store: Pick<SynchronousStore, 'getItem' | 'setItem' | 'removeItem'>
  /** Whether the system may kill the app now. */
  isPossible(): boolean
  /** Calls the listener when the app enters a state in which it may be killed. */
  subscribe(listener: () => void): () => void
}

export interface Clipboard {
  setText(text: string): Promise<void>
}

/** Opens the system's share menu and resolves when it is closed. */
export type ShareText = (content: {title: string; message: string}) => Promise<void>

export interface AlertButton {
  text: string
  style?: 'default' | 'cancel' | 'destructive'
  onPress?: () => void
}

export interface AlertOptions {
  /** Whether the back key or a tap outside closes the alert. Default: false. */
  cancelable?: boolean
  /** Called when the alert is closed without pressing a button. */
  onDismiss?: () => void
}

/** Colours and font of the browser's dialog. On the phone the system styles its alerts. */
export interface AlertTheme {
  background: string
  ink: string
  muted: string
  border: string
  accent: string
  danger: string
  fontFamily: string
}

/** Shows the system's alert, or in a browser our own dialog above all sheets. */
export type ShowAlert = (
  title: string,
  message?: string,
  buttons?: AlertButton[],
  options?: AlertOptions,
) => void

/** Current time and timers. Injected, so that tests can control the time. */
export interface Clock {
  now(): number
  setTimeout(callback: () => void, ms: number): unknown
  clearTimeout(timer: unknown): void
}

/** Makes a screen reader speak a text, for changes that are only visible. */
export type Announce = (text: string) => void

/** Appearance of the system's status bar and background. */
export interface SystemBarsProps {
  /** The colour of the status bar's content. */
  content: 'light' | 'dark'
  /** Colour of the window behind the app's views. */
  background: string
  /** Colour scheme of native dialogs such as alerts; "auto" follows the device. */
  scheme: 'light' | 'dark' | 'auto'
}

/** Reloads the app when the device's time zone changes. Returns a function that unsubscribes. */
export type ReloadOnTimeZoneChange = () => () => void

/** Sets the page's language, which browsers and screen readers use. */
export type SetPageLanguage = (language: string) => void

/** Coordinates browser tabs, which share the app's storage. On a phone there is only one instance. */
export interface Tabs {
  /** Runs `work` while no other tab runs work with the same `name`. */
  runExclusive<Result>(name: string, work: () => Promise<Result>): Promise<Result>
  /** Reloads this tab, so that it reads the current storage. */
  restart(): void
  /** Tells the other tabs that somebody has signed in or out. */
  broadcast(): void
  /** Calls the listener when another tab broadcasts. Returns a function that unsubscribes. */
  onBroadcast(listener: () => void): () => void
}

/** Events of a lock that only one tab can hold, such as for an account's store. */
interface ActiveTabLockEvents {
  onAcquire(): void
  /** Another tab acquires the lock when this promise resolves. */
  onRelease(): Promise<void>
  /** This tab was suspended, and another one has stolen the lock. */
  onStolen(): void
}

/** Creates a lock that moves to the tab that the user is using. */
export type CreateActiveTabLock = (
  name: string,
  holder: ActiveTabLockEvents,
) => {
  /** Requests the lock without user activity, for work that this tab must finish. */
  ask: () => void
  /** Releases the lock and never requests it again. */
  end: () => void
}

/** Raw audio as 16-bit samples; channels are interleaved. */
export interface SoundBuffer {
  data: ArrayBuffer
  /** Default: 1. */
  channels?: number
  /** The actual sample rate in Hz; undefined if it is the requested one. */
  sampleRate?: number
}

/** Audio modes of the device. */
export type SoundMode = 'rest' | 'dictation' | 'conversation' | 'backgroundRecording'

export interface Microphone {
  /** Asks the user for permission unless it has been decided. */
  requestPermission(): Promise<boolean>
  setMode(mode: SoundMode): Promise<void>
  /**
   * Passes raw audio to `onBuffer`, if possible one channel at 24,000 Hz. Works while a WebRTC connection
   * uses the microphone. Resolves with a function that stops it.
   */
  capture(onBuffer: (buffer: SoundBuffer) => void): Promise<() => void>
}

/** Audio track of a WebRTC connection: the microphone or a remote voice. */
export interface SoundTrack {
  /** When false, the track is silent. */
  enabled: boolean
  stop(): void
  /** Called when the track ends by itself, for example because a headset was disconnected. */
  addEventListener(event: 'ended', listener: () => void): void
}

export interface SoundStream {
  getAudioTracks(): SoundTrack[]
  getTracks(): SoundTrack[]
  /** Exists only on the phone. */
  release?(): void
}

export interface SoundSender {
  getStats(): Promise<unknown>
}

export interface DataChannel {
  readonly readyState: string
  send(text: string): void
  close(): void
  addEventListener(type: 'open' | 'error' | 'close', listener: () => void): void
  addEventListener(type: 'message', listener: (event: {data?: unknown}) => void): void
}

interface SessionDescription {
  type: 'offer' | 'answer'
  sdp: string
}

export interface PeerConnection {
  readonly connectionState: string
  readonly iceGatheringState: string
  readonly localDescription: {readonly sdp: string} | null
  addTrack(track: SoundTrack, stream: SoundStream): SoundSender
  createDataChannel(label: string): DataChannel
  createOffer(): Promise<SessionDescription>
  setLocalDescription(offer: SessionDescription): Promise<unknown>
  setRemoteDescription(answer: SessionDescription): Promise<unknown>
  /** Returns the statistics of the connection, or of one track. */
  getStats(track?: SoundTrack): Promise<unknown>
  close(): void
  addEventListener(
    type: 'connectionstatechange' | 'icegatheringstatechange',
    listener: () => void,
  ): void
}

/** WebRTC connections for voice and messages. */
export interface WebRtc {
  openMicrophone(): Promise<SoundStream>
  /** Remote voices are played automatically. */
  createConnection(): PeerConnection
  /** The system's screen-sharing picker, on systems that have one. */
  ScreenCapturePickerView?: ComponentType
}

/** Resolves with null when the build doesn't contain WebRTC. */
export type GetWebRtcModule = () => Promise<WebRtc | null>

/** Writes a new file sequentially. */
export interface FileWriter {
  append(bytes: Uint8Array): void
  /**
   * Writes the header into the reserved bytes at the start and returns the file's URI. The caller then owns
   * the file.
   */
  finish(head: Uint8Array): string
  /** Deletes the unfinished file. */
  discard(): void
  /** Ends the unfinished file, but keeps it if it is persistent, so that it can be recovered. */
  leave(): void
}

/** A file to upload. */
interface FileUpload {
  uri: string
  name: string
  /** MIME type such as "audio/wav"; required on the phone. */
  type: string
}

interface NewFile {
  type: string
  headLength: number
  /** Keeps the file, finished or not, after the app's end until it is removed. Its name must be unique. */
  isPersistent?: boolean
}

export interface Files {
  /** Creates a file, by default in the app's cache, where it replaces one of the same name. */
  create(name: string, options: NewFile): Promise<FileWriter>
  /**
   * Finishes a persistent file that an earlier run left behind, with a name starting with `prefix`.
   * Resolves with null when there is none or another tab is handling it.
   */
  recover(
    prefix: string,
    options: Omit<NewFile, 'isPersistent'> & {createHead: (contentLength: number) => Uint8Array},
  ): Promise<{uri: string; contentLength: number} | null>
  /** Releases a recovered file, so that it can be recovered again. */
  release(uri: string): Promise<void>
  /** Deletes all persistent files whose names start with `prefix`. */
  removePersistent(prefix: string): Promise<void>
  /** Appends the file to a multipart form. */
  addToForm(form: FormData, field: string, file: FileUpload): Promise<void>
  /**
   * Downloads a file into the app's cache as `name`. Deletes the partial file when the download fails or is
   * aborted.
   */
  download(
    url: string,
    name: string,
    options: {headers?: Record<string, string>; signal: AbortSignal},
  ): Promise<string>
  /** Ignores a missing file. */
  remove(uri: string): Promise<void>
}

export interface PickedFile {
  uri: string
  name: string
  /** Size of the file in bytes; undefined when the device doesn't provide it. */
  size?: number
}

export interface PickedImage {
  uri: string
  /** Missing when the device doesn't provide it, like `type` and `size`. */
  name?: string
  type?: string
  size?: number
}

export interface Pickers {
  /** Lets the user pick an image and, on the phone, crop it to a square. Null when cancelled. */
  pickSquareImage(): Promise<PickedImage | null>
  /** Lets the user pick a file of a MIME type such as "audio/*". Null when cancelled. */
  pickFile(type: string): Promise<PickedFile | null>
}

export interface SoundAnalysis {
  /** Returns the loudness over time as at most `bars` values from 0 to 1. */
  analyze(uri: string, bars: number): Promise<{amplitudes: number[]; durationMs: number}>
}

export interface WebViewHandle {
  /**
   * Sends a text to the page, which receives it as `window.__tandeoReceive(text)` or as a message event.
   * With `takesFocus`, the web view also gets Android's keyboard focus, which the page can't request
   * itself.
   */
  send(text: string, takesFocus?: boolean): void
}

/** Shows one sandboxed page of ours, which can't access the app or its storage, nor navigate elsewhere. */
export interface WebViewProps {
  ref: Ref<WebViewHandle>
  /** Accessible name of the iframe. */
  title: string
  /** Only the initial value is used; pass another `key` to show another page. */
  html: string
  /** Base URL for the page's relative URLs. */
  baseUrl: string
  background: string
  onLoadStart: () => void
  onMessage: (text: string) => void
  /** The page failed to load. */
  onError: () => void
  /** The system has killed the web view, which must be mounted again. */
  onEnded: () => void
  /**
   * Called with the native view's ID when it is touched or gets the focus, and with null when it loses the
   * focus.
   */
  onInput?: (node: number | null) => void
}

export type NotificationPermission = 'granted' | 'denied' | 'undetermined'

/** How a notification is presented while the app is in the foreground. */
export interface NotificationPresentation {
  sound: boolean
  /** Whether it updates the number on the app's icon. */
  badge: boolean
  banner: boolean
  /** Whether it appears in the system's notification list. */
  list: boolean
}

/** Settings of an Android notification channel, always with the highest importance. */
interface NotificationChannel {
  id: string
  /** Name of the notification channel in the system settings. */
  name: string
  /** Durations in ms: pause, vibrate, pause, vibrate… */
  vibration: number[]
  lightColor: string
}

/** The buttons of a kind of notification. */
export interface NotificationCategory {
  /** Must not contain ":" or "-". */
  id: string
  actions: {id: string; title: string; opensApp: boolean}[]
}

export interface LocalNotification {
  title: string
  body: string
  data: Record<string, unknown>
  categoryId?: string
}

export interface NotificationTap {
  notificationId: string
  /** The ID of the pressed button, or the system's ID for a tap on the notification itself. */
  actionId: string
  /** The notification's data. */
  data: Record<string, unknown>
}

export interface Notifications {
  setPresentation(rule: (data: Record<string, unknown>) => NotificationPresentation): void
  getPermission(): Promise<NotificationPermission>
  /** Asks the user, unless the system no longer allows that. */
  requestPermission(): Promise<NotificationPermission>
  /** Creates or updates the channel. */
  setChannel(channel: NotificationChannel): Promise<void>
  setCategory(category: NotificationCategory): Promise<void>
  getCategories(): Promise<{id: string; actionIds: string[]}[]>
  schedule(notification: LocalNotification & {date: Date; channelId: string}): Promise<void>
  getScheduled(): Promise<(LocalNotification & {id: string})[]>
  cancelScheduled(id: string): Promise<void>
  /** The device's token at the push service; null in a build without a push project. */
  getPushToken(): Promise<string | null>
  /** Calls the listener for every later tap. Returns a function that unsubscribes. */
  onTap(listener: (tap: NotificationTap) => void): () => void
  /**
   * Returns the latest tap that isn't finished yet (see `finishTap`), such as the one that started the app.
   */
  getLastTap(): NotificationTap | null
  /** Marks the tap as handled and removes its notification. */
  finishTap(tap: NotificationTap): void
}

/** Resolves with null in browsers, which have no native notifications. */
export type LoadNotifications = () => Promise<Notifications | null>

/** Records calls into a file that survives the app's end. */
export interface SoundRecorder {
  /**
   * Resolves with the file's URI when the recording has started. `onLevel` receives the level in decibels,
   * or undefined when it is unknown.
   */
  start(onLevel: (decibels: number | undefined) => void): Promise<string | null>
  isRecording(): boolean
  stop(): Promise<void>
  /** Returns whether a recording that an earlier run of the app started still continues; null when unknown. */
  isStillRecorded(uri: string): Promise<boolean | null>
  /** Stops a recording that continues without the app. Resolves with false when that failed. */
  stopOrphaned(): Promise<boolean>
  /** Resolves with false when another tab is already handling the recording. */
  claimRecording(uri: string): Promise<boolean>
  /** Returns the recording as a file for upload. */
  open(uri: string): Promise<{uri: string; name?: string; size?: number}>
  /** Ignores a missing file. */
  remove(uri: string): Promise<void>
}
