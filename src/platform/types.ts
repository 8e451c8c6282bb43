import type {ComponentType, Ref} from 'react'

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

/** Short strings that the first frame needs, or that must be there before the app ends: neither can wait. */
export interface SynchronousStore {
  /** Of all that is stored. */
  keys(): string[]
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

/** The address that opens this app at a path of its own, for pages that lead back to it. */
export type CreateAppUrl = (path: string, query: Record<string, string>) => string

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

/** What the system may end without asking anybody. */
export interface AppTermination {
  /** Outlasts it. */
  store: Pick<SynchronousStore, 'getItem' | 'setItem' | 'removeItem'>
  /** It may come at any moment, or has begun. */
  isPossible(): boolean
  /** Calls the listener whenever the end may come from now on. */
  subscribe(listener: () => void): () => void
}

export interface Clipboard {
  setText(text: string): Promise<void>
}

/** Opens the system's menu of apps that a text can be sent with, and resolves when it is gone. */
export type ShareText = (content: {title: string; message: string}) => Promise<void>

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
export interface AlertTheme {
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

/** Lets a screen reader say what others see happen. */
export type Announce = (text: string) => void

/** What the system draws around the app. */
export interface SystemBarsProps {
  /** The colour of the status bar's content. */
  content: 'light' | 'dark'
  /** Shown behind the app's own views. */
  background: string
  /** Of what the phone draws for the app, such as its alerts; "auto" is as the phone itself. */
  scheme: 'light' | 'dark' | 'auto'
}

/** Keeps the app's dates in the time zone of the device. Returns how to stop. */
export type ReloadOnTimeZoneChange = () => () => void

/** Tells a browser, and with it a screen reader, in which language the texts are. */
export type SetPageLanguage = (language: string) => void

/** A browser can show the app in several tabs, which share what is stored. A phone runs it once. */
export interface Tabs {
  /** Runs `work` once no other tab runs any under the same name. */
  runExclusive<Result>(name: string, work: () => Promise<Result>): Promise<Result>
  /** Starts this tab anew, with what is stored now. */
  restart(): void
}

/** Of the same browser. On a phone there are none. */
export interface OtherTabs {
  broadcast(): void
  /** Returns how to stop listening. */
  onBroadcast(listener: () => void): () => void
}

/** What only one tab of a browser can have, such as an account's store. */
interface ActiveTabLockEvents {
  onAcquire(): void
  /** Another tab gets it as soon as this has ended. */
  onRelease(): Promise<void>
  /** This tab slept, and another one has taken it meanwhile. */
  onStolen(): void
}

/** Lets the tab that is being used have it. */
export type CreateActiveTabLock = (
  name: string,
  holder: ActiveTabLockEvents,
) => {
  /** For work that began in this tab while it was used, and can't end without. */
  ask: () => void
  /** Gives it up for good. */
  end: () => void
}

/** A piece of raw sound: 16-bit samples, those of all channels in turn. */
export interface SoundBuffer {
  data: ArrayBuffer
  /** 1 unless told. */
  channels?: number
  /** In Hz; what was asked for unless told. */
  sampleRate?: number
}

/** What the device's sound is set up for. */
export type SoundMode = 'rest' | 'dictation' | 'conversation' | 'backgroundRecording'

export interface Microphone {
  /** Asks the user where that is still open. */
  requestPermission(): Promise<boolean>
  setMode(mode: SoundMode): Promise<void>
  /**
   * Hands out the raw sound, if possible one channel at 24000 Hz, also while a connection listens.
   * Resolves when it has begun, with how to stop it.
   */
  capture(onBuffer: (buffer: SoundBuffer) => void): Promise<() => void>
}

/** The microphone's sound or a voice from afar, as a connection carries it. */
export interface SoundTrack {
  /** Off, it carries silence. */
  enabled: boolean
  stop(): void
  /** Told when it ends by itself: with the headset that heard it, for example. */
  addEventListener(event: 'ended', listener: () => void): void
}

export interface SoundStream {
  getAudioTracks(): SoundTrack[]
  getTracks(): SoundTrack[]
  /** Only on the phone. */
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
  /** Of all that is sent and received, or of one track. */
  getStats(track?: SoundTrack): Promise<unknown>
  close(): void
  addEventListener(
    type: 'connectionstatechange' | 'icegatheringstatechange',
    listener: () => void,
  ): void
}

/** Live connections that carry sound and messages. */
export interface WebRtc {
  openMicrophone(): Promise<SoundStream>
  /** Voices that arrive over it are heard at once. */
  createConnection(): PeerConnection
  /** The system's choice of what to show of the screen, where it has one. */
  ScreenCapturePickerView?: ComponentType
}

/** Null where the build lacks it. */
export type GetWebRtcModule = () => Promise<WebRtc | null>

/** A new file that grows from its beginning to its end. */
export interface FileWriter {
  append(bytes: Uint8Array): void
  /** Fills the room left for the head and gives the file's address; from then on it is the caller's. */
  finish(head: Uint8Array): string
  /** Deletes it. */
  discard(): void
}

/** A file on its way to the service. */
interface FileUpload {
  uri: string
  name: string
  /** Its media type, which a phone insists on: "audio/wav". */
  type: string
}

interface NewFile {
  type: string
  headLength: number
  /** It outlasts the app, finished or not, until it is removed. Its name has to be new. */
  isPersistent?: boolean
}

export interface Files {
  /** In the app's cache, in place of one of that name. */
  create(name: string, options: NewFile): Promise<FileWriter>
  /**
   * Finishes a kept file that was left behind under a name that begins so. Null when there is none, or
   * another tab sees to it.
   */
  recover(
    beginning: string,
    options: Omit<NewFile, 'isPersistent'> & {createHead: (contentLength: number) => Uint8Array},
  ): Promise<{uri: string; contentLength: number} | null>
  /** Leaves a recovered file to whoever recovers it next. */
  release(uri: string): Promise<void>
  /** All kept files whose names begin so. */
  removePersistent(beginning: string): Promise<void>
  /** Adds the file to a form that is to be sent. */
  addToForm(form: FormData, field: string, file: FileUpload): Promise<void>
  /** Into the app's cache, under this name. Leaves nothing behind when it fails or is called off. */
  download(
    url: string,
    name: string,
    options: {headers?: Record<string, string>; signal: AbortSignal},
  ): Promise<string>
  /** Forgives a file that is gone already. */
  remove(uri: string): Promise<void>
}

export interface PickedFile {
  uri: string
  name: string
  /** In bytes, where the device tells. */
  size?: number
}

export interface PickedImage {
  uri: string
  /** What the device tells of it. */
  name?: string
  type?: string
  size?: number
}

export interface Pickers {
  /** Lets the user choose a picture and, on the phone, cut a square out of it. */
  pickSquareImage(): Promise<PickedImage | null>
  /** Lets the user choose a file of a kind such as "audio/*"; null when nothing was chosen. */
  pickFile(type: string): Promise<PickedFile | null>
}

export interface SoundAnalysis {
  /** How loud the sound in a file is along its length: at most so many bars from 0 to 1. */
  analyze(uri: string, bars: number): Promise<{amplitudes: number[]; durationMs: number}>
}

export interface WebViewHandle {
  /**
   * Reaches the page as `window.__tandeoReceive(text)` or as a message of its parent. With `takesFocus` the
   * phone's keyboard types into the page from then on, which the page itself can't achieve.
   */
  send(text: string, takesFocus?: boolean): void
}

/** Shows one page of our own, which can reach neither the app nor what it keeps. It never goes elsewhere. */
export interface WebViewProps {
  ref: Ref<WebViewHandle>
  /** What a browser's screen reader calls the frame. */
  title: string
  /** As it is at the first drawing; another page needs another `key`. */
  html: string
  /** What the page's own addresses count from. */
  baseUrl: string
  background: string
  onLoadStart: () => void
  onMessage: (text: string) => void
  /** It can't be loaded. */
  onError: () => void
  /** The system has ended it, for want of memory or after a crash: only a new view shows anything. */
  onEnded: () => void
  /** A native view's number when a finger or the cursor comes in, nothing when the cursor leaves. */
  onInput?: (node: number | null) => void
}

export type NotificationPermission = 'granted' | 'denied' | 'undetermined'

/** What happens with a notification that arrives while the app is in front. */
export interface NotificationPresentation {
  sound: boolean
  /** The number on the app's icon. */
  badge: boolean
  banner: boolean
  /** Whether it stays in the system's list. */
  list: boolean
}

/** What notifications of one kind have in common: the most urgent the system offers. */
interface NotificationChannel {
  id: string
  /** As the system's settings show it. */
  name: string
  /** In ms: pause, vibrate, pause, vibrate… */
  vibration: number[]
  lightColor: string
}

/** The buttons below a notification. */
export interface NotificationCategory {
  /** Without ":" or "-". */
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
  /** The pressed button's, or the system's own id for the notification itself. */
  actionId: string
  /** What the notification carried. */
  data: Record<string, unknown>
}

export interface Notifications {
  setPresentation(rule: (data: Record<string, unknown>) => NotificationPresentation): void
  getPermission(): Promise<NotificationPermission>
  /** Asks the user where the system still lets it. */
  requestPermission(): Promise<NotificationPermission>
  /** Creates or changes it. */
  setChannel(channel: NotificationChannel): Promise<void>
  setCategory(category: NotificationCategory): Promise<void>
  getCategories(): Promise<{id: string; actionIds: string[]}[]>
  schedule(notification: LocalNotification & {date: Date; channelId: string}): Promise<void>
  getScheduled(): Promise<(LocalNotification & {id: string})[]>
  cancelScheduled(id: string): Promise<void>
  /** Under which the push service reaches this device; null in a build without a push project. */
  getPushToken(): Promise<string | null>
  /** Calls the listener for every tap from now on. Returns how to stop. */
  onTap(listener: (tap: NotificationTap) => void): () => void
  /** The latest tap that nobody has finished, also the one that started the app. */
  getLastTap(): NotificationTap | null
  /** The tap has had its effect: it isn't the last one any more, and its notification goes. */
  finishTap(tap: NotificationTap): void
}

/** Null where there are none, as in a browser page. */
export type LoadNotifications = () => Promise<Notifications | null>

/** Records a long sound into a file that outlasts the app. */
export interface SoundRecorder {
  /** Resolves with the file's address once it records. `onLevel` hears decibels, or that none are known. */
  start(onLevel: (decibels: number | undefined) => void): Promise<string | null>
  isRecording(): boolean
  stop(): Promise<void>
  /** Whether something else still records into the file; null when that can't be told. */
  isStillRecorded(uri: string): Promise<boolean | null>
  /** Ends what still records without the app. False when it went on. */
  stopOrphaned(): Promise<boolean>
  /** False when another tab already sees to what becomes of the recording. */
  claimRecording(uri: string): Promise<boolean>
  /** The file as it can be uploaded. */
  open(uri: string): Promise<{uri: string; name?: string}>
  /** Forgives a file that is gone already. */
  remove(uri: string): Promise<void>
}
