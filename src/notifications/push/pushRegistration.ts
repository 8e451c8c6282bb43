import {isRecord} from '@/auth/api/errors'
import {withTimeout} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import {systemCopy} from '@/i18n/systemCopy'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {keyValueStore} from '@/platform/keyValue'
import {getNotificationsApi} from '../presentation'

type PushRegistrationStatus =
  | 'registered'
  | 'permission-not-requested'
  | 'permission-denied'
  | 'missing-project-id'
  | 'missing-vapid-key'
  | 'missing-service-worker'
  | 'unsupported'

export interface PushRegistrationResult {
  status: PushRegistrationStatus
  provider: 'expo'
  platform: 'android'
}

type DeviceStep = {status: 'ready'; token: string} | {status: PushRegistrationStatus}

const CHANNEL = {
  id: 'default',
  name: 'default',
  vibration: [0, 250, 250, 250],
  lightColor: '#D97824',
}

const DEVICE = {provider: 'expo', platform: 'android'} as const

async function requestPushToken(mayAsk: boolean): Promise<DeviceStep> {
  const notifications = await getNotificationsApi()
  if (!notifications) return {status: 'unsupported'}
  await notifications.setChannel(CHANNEL)
  let permission = await notifications.getPermission()
  if (permission !== 'granted') {
    if (!mayAsk) {
      const isDenied = permission === 'denied'
      return {status: isDenied ? 'permission-denied' : 'permission-not-requested'}
    }
    permission = await notifications.requestPermission()
  }
  if (permission !== 'granted') return {status: 'permission-denied'}
  const token = await notifications.getPushToken()
  return token === null ? {status: 'missing-project-id'} : {status: 'ready', token}
}

type PushEntry = Record<string, unknown> & {enabled: boolean; updatedAt: string}

/** Entries of the service's other clients, which must always be present. */
const emptyEntries = {workspace: null, calendar: null, notes: null, tasks: null}

const isEnabled = (entry: unknown) => isRecord(entry) && entry.enabled === true

const runInOrder = createSerialQueue()
/** Incremented when the phone is unregistered, which cancels registrations in progress. */
let withdrawals = 0

/** Returns whether the entry must still be written. `previous` is the one that the service has. */
type ShouldWrite = (previous: unknown) => boolean | Promise<boolean>

/**
 * Updates the phone's entry. A request replaces the entries of all clients, so updates run one
 * after the other. All phones of an account share one entry: only the last registered phone
 * receives push notifications.
 */
const writePhoneEntry = (apiFetch: ApiFetch, entry: PushEntry, shouldWrite: ShouldWrite) =>
  runInOrder(async () => {
    const request = withTimeout(apiFetch)
    // An account without stored settings has an empty reply.
    const settings = (await request('/user-settings')) ?? {}
    // Reject any other reply: it lacks the entries of other clients, which would be overwritten.
    if (!isRecord(settings)) throw new TypeError('The reply holds no settings')
    const {pwaSettings, notificationsEnabled} = settings
    const entries = {...emptyEntries, ...(isRecord(pwaSettings) && pwaSettings), mobile: entry}
    const pwaNotificationsEnabled = Object.values(entries).some(isEnabled)
    // If notifications are off, unregistering a phone must not turn them on because of another
    // client's entry.
    const staysOff = !entry.enabled && notificationsEnabled === false
    if (!(await shouldWrite(isRecord(pwaSettings) && pwaSettings.mobile))) return
    await request('/user-settings', {
      method: 'PATCH',
      body: JSON.stringify({
        ...(pwaNotificationsEnabled && !staysOff && {notificationsEnabled: true}),
        pwaNotificationsEnabled,
        pwaSettings: entries,
      }),
    })
  })

interface PushRegistration {
  apiFetch: ApiFetch
  /** The session's ID for this installation. */
  fingerprint: string
  /** Whether the user may be asked for the system's permission now. */
  requestPermission: boolean
}

/** Registers this phone for push notifications. Rejects only if the device or the service fails. */
export async function registerCurrentDeviceForPush({
  apiFetch,
  fingerprint,
  requestPermission,
}: PushRegistration): Promise<PushRegistrationResult> {
  const withdrawalsBefore = withdrawals
  const device = await requestPushToken(requestPermission)
  if (device.status !== 'ready') return {status: device.status, ...DEVICE}
  const entry = {
    deviceId: fingerprint,
    enabled: true,
    platform: DEVICE.platform,
    provider: DEVICE.provider,
    token: device.token,
    updatedAt: new Date().toISOString(),
  }
  await writePhoneEntry(apiFetch, entry, () => withdrawals === withdrawalsBefore)
  return {status: 'registered', ...DEVICE}
}

export async function unregisterCurrentPushDevice(
  apiFetch: ApiFetch,
  shouldWrite: ShouldWrite = () => true,
): Promise<void> {
  withdrawals += 1
  const entry = {enabled: false, updatedAt: new Date().toISOString()}
  await writePhoneEntry(apiFetch, entry, shouldWrite)
}

/**
 * Storage key of when a sign-out on this device disabled the account's push. Earlier versions stored "true"
 * instead of the time.
 */
const endedBySignOutKey = (userId: string) => `tandeo.mobile.push.ended_by_sign_out.${userId}`

/**
 * Unregisters this phone before a sign-out. A browser has no entry and must not remove that of the
 * phone.
 */
export async function endPushNotifications(apiFetch: ApiFetch, userId: string): Promise<void> {
  if (!(await getNotificationsApi())) return
  await unregisterCurrentPushDevice(apiFetch, async previous => {
    // A disabled entry keeps its time, which tells other phones when push was switched off.
    if (!isEnabled(previous)) return false
    await keyValueStore.setItem(endedBySignOutKey(userId), new Date().toISOString())
    return true
  })
}

/**
 * Returns whether another phone has updated the entry since the sign-out. Allows a minute, because the service
 * may store its own time. An entry without a time counts as unchanged.
 */
const isUpdatedAfter = (entry: unknown, signedOutAt: string) =>
  isRecord(entry) && Date.parse(String(entry.updatedAt)) > Date.parse(signedOutAt) + 60_000

/**
 * Called after a sign-in or unlock. Renews this phone's entry where the account has push enabled, and restores
 * the one that this account's last sign-out here disabled. Never asks for the system's permission.
 */
export async function resumePushNotifications(
  apiFetch: ApiFetch,
  fingerprint: string,
  userId: string,
  isCurrent: () => boolean,
): Promise<void> {
  if (!(await getNotificationsApi())) return
  const settings = await apiFetch('/user-settings')
  const {notificationsEnabled, pwaNotificationsEnabled, pwaSettings} = isRecord(settings)
    ? settings
    : {}
  const endedAt = await keyValueStore.getItem(endedBySignOutKey(userId))
  const phone = isRecord(pwaSettings) ? pwaSettings.mobile : undefined
  const isEnded = endedAt !== null && !isUpdatedAfter(phone, endedAt)
  if (!isCurrent()) return
  const wantsPush = isEnded
    ? notificationsEnabled !== false
    : notificationsEnabled === true && pwaNotificationsEnabled === true
  if (wantsPush)
    await registerCurrentDeviceForPush({apiFetch, fingerprint, requestPermission: false})
  if (endedAt !== null) await keyValueStore.removeItem(endedBySignOutKey(userId))
}

/** Returns the error message for a status; empty if the registration succeeded. */
export function describePushRegistrationFailure({status}: {status: string}): string {
  const {push} = systemCopy
  const texts: Partial<Record<string, string>> = {
    registered: '',
    'permission-denied': push.noSystemPermission,
    'permission-not-requested': push.notRequested,
    'missing-project-id': push.noProjectId,
    'missing-vapid-key': push.noVapidKey,
    'missing-service-worker': push.noServiceWorker,
    unsupported: push.unavailable,
  }
  return texts[status] ?? push.enableFailed
}
