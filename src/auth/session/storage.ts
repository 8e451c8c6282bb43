import type {Clock, DeviceCrypto, KeyValueStore, SecureStore} from '@/platform/types'
import {createPinStorage} from '../pin/pinRecord'

export const KEYS = {
  accessToken: 'tandeo.mobile.access_token.v2',
  oldAccessToken: 'tandeo.mobile.access_token',
  deviceSessionToken: 'tandeo.mobile.device_session_token',
  fingerprint: 'tandeo.mobile.fingerprint',
  authOrigin: 'tandeo.mobile.auth_origin',
  /** Markers: only their presence counts. While one is there, no start trusts what it finds. */
  loggedOut: 'tandeo.mobile.auth.logged_out',
  sessionInvalidated: 'tandeo.mobile.auth.session_invalidated',
  sessionWritePending: 'tandeo.mobile.auth.session_write_pending',
  /** When a sign-in with a provider was last started here. */
  providerSignInStarted: 'tandeo.mobile.auth.provider_sign_in_started',
  /** The device's language and time zone as last written to the account. */
  sentDeviceSettings: 'tandeo.mobile.auth.sent_device_settings',
  biometricEnabled: 'tandeo.mobile.biometric.enabled',
  biometricUserId: 'tandeo.mobile.biometric.user_id',
  biometricPromptDismissed: 'tandeo.mobile.biometric.prompt_dismissed',
  pinEnabled: 'tandeo.mobile.pin.enabled',
  pinPromptDismissed: 'tandeo.mobile.pin.prompt_dismissed',
  pinUserId: 'tandeo.mobile.pin.user_id',
  /** Left by older builds; never written. */
  legacyPin: 'tandeo.mobile.pin.value',
  legacyPinSalt: 'tandeo.mobile.pin.salt',
  pinServerEnabled: 'tandeo.mobile.pin.server_enabled',
} as const

/** Waits for every one, and only then fails with the first failure: no delete is given up early. */
async function settleAll(tasks: readonly Promise<unknown>[]): Promise<void> {
  for (const outcome of await Promise.allSettled(tasks))
    if (outcome.status === 'rejected') throw outcome.reason
}

/** Everything that the session keeps on the device. */
export function createSessionStorage(platform: {
  secureStore: SecureStore
  keyValueStore: KeyValueStore
  crypto: DeviceCrypto
  clock: Clock
}) {
  const {secureStore, keyValueStore, crypto, clock} = platform
  const pin = createPinStorage(secureStore, crypto, clock)
  let writes: Promise<unknown> = Promise.resolve()

  /** Runs the task after every earlier one, whether those succeeded or failed. */
  function enqueueStorageWrite<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = writes.then(task)
    writes = result.catch(() => undefined)
    return result
  }

  // The fingerprint is no secret: a device without a working keystore still needs one. An old PIN may
  // have been left in the plain store by the build that wrote it there.
  async function getSecret(key: string): Promise<string | null> {
    try {
      return await secureStore.getItem(key)
    } catch {
      const mayBePlain = key === KEYS.fingerprint || key === KEYS.legacyPin
      return mayBePlain ? keyValueStore.getItem(key) : null
    }
  }

  async function setSecret(key: string, value: string): Promise<void> {
    try {
      await secureStore.setItem(key, value)
    } catch (error) {
      if (key !== KEYS.fingerprint) throw error
      await keyValueStore.setItem(key, value)
    }
  }

  async function deleteSecret(key: string): Promise<void> {
    await secureStore.removeItem(key).catch(() => undefined)
    await keyValueStore.removeItem(key)
  }

  const removePlainAccessTokens = () =>
    settleAll([
      keyValueStore.removeItem(KEYS.accessToken),
      keyValueStore.removeItem(KEYS.oldAccessToken),
    ])

  async function setAccessTokenSecret(token: string): Promise<void> {
    await secureStore.setItem(KEYS.accessToken, token)
    await removePlainAccessTokens()
  }

  async function getAccessTokenSecret(): Promise<string | null> {
    let stored: string | null
    try {
      stored = await secureStore.getItem(KEYS.accessToken)
    } catch {
      return null
    }
    if (stored) return stored
    const plain =
      (await keyValueStore.getItem(KEYS.accessToken)) ||
      (await keyValueStore.getItem(KEYS.oldAccessToken))
    if (!plain) return null
    try {
      await setAccessTokenSecret(plain)
    } finally {
      await removePlainAccessTokens()
    }
    return plain
  }

  const deleteAccessTokenSecret = () =>
    settleAll([deleteSecret(KEYS.accessToken), deleteSecret(KEYS.oldAccessToken)])

  const getDeviceSessionTokenSecret = () => getSecret(KEYS.deviceSessionToken)
  const setDeviceSessionTokenSecret = (token: string) => setSecret(KEYS.deviceSessionToken, token)
  const deleteDeviceSessionTokenSecret = () => deleteSecret(KEYS.deviceSessionToken)

  const writeMarker = (key: string) => keyValueStore.setItem(key, String(clock.now()))

  /** Both are back with the next fresh sign-in only. */
  async function removeSignOutMarkers(): Promise<void> {
    await keyValueStore.removeItem(KEYS.loggedOut)
    await keyValueStore.removeItem(KEYS.sessionInvalidated)
  }

  /**
   * The marker stands while the pair is being written: one that is found at a start means a write
   * that was cut off, and a pair that can't be trusted.
   */
  async function persistBearerSessionPair(
    accessToken: string,
    deviceSessionToken: string | null,
    isFreshLogin: boolean,
  ): Promise<void> {
    await writeMarker(KEYS.sessionWritePending)
    await setAccessTokenSecret(accessToken)
    if (deviceSessionToken) await setDeviceSessionTokenSecret(deviceSessionToken)
    else await deleteDeviceSessionTokenSecret()
    if (isFreshLogin) await removeSignOutMarkers()
    await keyValueStore.removeItem(KEYS.sessionWritePending)
  }

  /** The lock's settings and a PIN of an older build; the PIN record itself stays. */
  const removeLockSettings = () =>
    settleAll([
      ...[
        KEYS.biometricEnabled,
        KEYS.biometricUserId,
        KEYS.pinEnabled,
        KEYS.pinPromptDismissed,
        KEYS.pinUserId,
        KEYS.legacyPinSalt,
      ].map(key => keyValueStore.removeItem(key)),
      deleteSecret(KEYS.legacyPin),
    ])

  return {
    keyValueStore,
    pin,
    enqueueStorageWrite,
    getSecret,
    setSecret,
    deleteSecret,
    getAccessTokenSecret,
    setAccessTokenSecret,
    deleteAccessTokenSecret,
    getDeviceSessionTokenSecret,
    setDeviceSessionTokenSecret,
    deleteDeviceSessionTokenSecret,
    persistBearerSessionPair,
    createFingerprint: () => crypto.randomUUID(),
    writeMarker,
    removeSignOutMarkers,
    removeLockSettings,

    /** Both tokens and everything of the lock. */
    removeCredentials: () =>
      settleAll([
        pin.removeLocalPin(),
        deleteAccessTokenSecret(),
        deleteDeviceSessionTokenSecret(),
        keyValueStore.removeItem(KEYS.pinServerEnabled),
        removeLockSettings(),
      ]),
  }
}
