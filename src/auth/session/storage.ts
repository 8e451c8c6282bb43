import {createSerialQueue} from '@/platform/createSerialQueue'
import type {Clock, DeviceCrypto, KeyValueStore, SecureStore, Tabs} from '@/platform/types'
import {createPinStorage} from '../pin/pinRecord'
import {createOfflineAccountStorage} from './offlineAccount'
import {type SessionValues, type Tokens, readTokens} from './record'

export const SESSION_STORAGE_KEYS = {
  accessToken: 'tandeo.mobile.access_token.v2',
  oldAccessToken: 'tandeo.mobile.access_token',
  deviceSessionToken: 'tandeo.mobile.device_session_token',
  /** Both tokens of a refresh, until each has been written to its own key. */
  refreshedTokens: 'tandeo.mobile.auth.renewed_tokens',
  fingerprint: 'tandeo.mobile.fingerprint',
  authOrigin: 'tandeo.mobile.auth_origin',
  /** Markers, whose value doesn't matter. While one exists, stored credentials are not used at startup. */
  loggedOut: 'tandeo.mobile.auth.logged_out',
  sessionInvalidated: 'tandeo.mobile.auth.session_invalidated',
  sessionWritePending: 'tandeo.mobile.auth.session_write_pending',
  /** Time at which a provider sign-in was last started on this device. */
  providerSignInStarted: 'tandeo.mobile.auth.provider_sign_in_started',
  /** The device's language and time zone last sent to the account. */
  sentDeviceSettings: 'tandeo.mobile.auth.sent_device_settings',
  biometricEnabled: 'tandeo.mobile.biometric.enabled',
  biometricUserId: 'tandeo.mobile.biometric.user_id',
  biometricPromptDismissed: 'tandeo.mobile.biometric.prompt_dismissed',
  pinEnabled: 'tandeo.mobile.pin.enabled',
  pinPromptDismissed: 'tandeo.mobile.pin.prompt_dismissed',
  pinUserId: 'tandeo.mobile.pin.user_id',
  /** Written by older app versions only. */
  legacyPin: 'tandeo.mobile.pin.value',
  legacyPinSalt: 'tandeo.mobile.pin.salt',
  pinServerEnabled: 'tandeo.mobile.pin.server_enabled',
} as const

/**
 * Waits for all tasks, then throws the first error, if any. No delete is skipped because another one
 * failed.
 */
async function settleAll(tasks: readonly Promise<unknown>[]): Promise<void> {
  for (const outcome of await Promise.allSettled(tasks))
    if (outcome.status === 'rejected') throw outcome.reason
}

/** Reads and writes everything that the session stores on the device. */
export function createSessionStorage(platform: {
  secureStore: SecureStore
  keyValueStore: KeyValueStore
  crypto: DeviceCrypto
  clock: Clock
  browserTabs: Pick<Tabs, 'runExclusive'>
}) {
  const {secureStore, keyValueStore, crypto, clock, browserTabs} = platform
  const pin = createPinStorage(secureStore, crypto, clock)
  const offlineAccount = createOfflineAccountStorage(keyValueStore)
  const runInSequence = createSerialQueue()

  /** Runs the task after all earlier ones, whether they succeeded or failed. Browser tabs share the lock. */
  const enqueueStorageWrite = <Result>(task: () => Promise<Result>): Promise<Result> =>
    runInSequence(() => browserTabs.runExclusive('tandeo-session-storage', task))

  // Falls back to unencrypted storage for the fingerprint, which isn't secret and is needed even if the
  // keystore fails, and for PINs that older app versions stored there.
  async function getSecret(key: string): Promise<string | null> {
    try {
      return await secureStore.getItem(key)
    } catch (error) {
      const mayBePlain =
        key === SESSION_STORAGE_KEYS.fingerprint || key === SESSION_STORAGE_KEYS.legacyPin
      const plain = mayBePlain ? await keyValueStore.getItem(key) : null
      // If the keystore fails temporarily, a new fingerprint would invalidate the session on the service.
      if (!plain && key === SESSION_STORAGE_KEYS.fingerprint) throw error
      return plain
    }
  }

  async function setSecret(key: string, value: string): Promise<void> {
    try {
      await secureStore.setItem(key, value)
    } catch (error) {
      if (key !== SESSION_STORAGE_KEYS.fingerprint) throw error
      await keyValueStore.setItem(key, value)
    }
  }

  async function deleteSecret(key: string): Promise<void> {
    await secureStore.removeItem(key).catch(() => undefined)
    await keyValueStore.removeItem(key)
  }

  const removePlainAccessTokens = () =>
    settleAll([
      keyValueStore.removeItem(SESSION_STORAGE_KEYS.accessToken),
      keyValueStore.removeItem(SESSION_STORAGE_KEYS.oldAccessToken),
    ])

  async function setAccessTokenSecret(token: string): Promise<void> {
    await secureStore.setItem(SESSION_STORAGE_KEYS.accessToken, token)
    await removePlainAccessTokens()
  }

  async function getAccessTokenSecret(): Promise<string | null> {
    const stored = await secureStore.getItem(SESSION_STORAGE_KEYS.accessToken)
    if (stored) return stored
    const plain =
      (await keyValueStore.getItem(SESSION_STORAGE_KEYS.accessToken)) ||
      (await keyValueStore.getItem(SESSION_STORAGE_KEYS.oldAccessToken))
    if (!plain) return null
    try {
      await setAccessTokenSecret(plain)
    } finally {
      await removePlainAccessTokens()
    }
    return plain
  }

  const deleteAccessTokenSecret = () =>
    settleAll(
      [
        SESSION_STORAGE_KEYS.accessToken,
        SESSION_STORAGE_KEYS.oldAccessToken,
        SESSION_STORAGE_KEYS.refreshedTokens,
      ].map(key => deleteSecret(key)),
    )

  const getDeviceSessionTokenSecret = () =>
    secureStore.getItem(SESSION_STORAGE_KEYS.deviceSessionToken)
  const setDeviceSessionTokenSecret = (token: string) =>
    setSecret(SESSION_STORAGE_KEYS.deviceSessionToken, token)
  const deleteDeviceSessionTokenSecret = () => deleteSecret(SESSION_STORAGE_KEYS.deviceSessionToken)

  const writeMarker = (key: string) => keyValueStore.setItem(key, String(clock.now()))

  /** Called by the next sign-in. */
  async function removeSignOutMarkers(): Promise<void> {
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.loggedOut)
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sessionInvalidated)
  }

  async function setTokens({accessToken, deviceSessionToken}: Tokens): Promise<void> {
    if (accessToken) await setAccessTokenSecret(accessToken)
    if (deviceSessionToken) await setDeviceSessionTokenSecret(deviceSessionToken)
    else await deleteDeviceSessionTokenSecret()
  }

  const getStoredTokens = async (): Promise<Tokens> => ({
    accessToken: await secureStore.getItem(SESSION_STORAGE_KEYS.accessToken),
    deviceSessionToken: await getDeviceSessionTokenSecret(),
  })

  async function getSession(): Promise<SessionValues & {isSignedOut: boolean}> {
    const tokens = await getStoredTokens()
    const user = await offlineAccount.read(tokens)
    const markers = [SESSION_STORAGE_KEYS.loggedOut, SESSION_STORAGE_KEYS.sessionInvalidated].map(
      key => keyValueStore.getItem(key),
    )
    return {...tokens, user, isSignedOut: (await Promise.all(markers)).some(Boolean)}
  }

  /** If storage failed at startup, the session uses a fingerprint that isn't stored yet. */
  async function persistFingerprint(fingerprint: string): Promise<void> {
    const stored = await getSecret(SESSION_STORAGE_KEYS.fingerprint).catch(() => null)
    if (stored !== fingerprint) await setSecret(SESSION_STORAGE_KEYS.fingerprint, fingerprint)
  }

  /** Writes each refreshed token to its key. If this is interrupted, the next start repeats it. */
  async function finishTokenRefresh(tokens: Tokens): Promise<void> {
    await offlineAccount.move(await getStoredTokens(), tokens)
    await setTokens(tokens)
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sessionWritePending)
    await secureStore.removeItem(SESSION_STORAGE_KEYS.refreshedTokens).catch(() => undefined)
  }

  /**
   * Stores the tokens of a sign-in or refresh. `sessionWritePending` is set during the write, so a start
   * that finds it knows that the write was interrupted. Refreshed tokens have also been stored together by
   * then, so that start finishes the write; an interrupted sign-in must be repeated.
   */
  async function persistBearerSessionPair(
    accessToken: string,
    deviceSessionToken: string | null,
    isFreshLogin: boolean,
  ): Promise<void> {
    const tokens = {accessToken, deviceSessionToken}
    if (isFreshLogin) await secureStore.removeItem(SESSION_STORAGE_KEYS.refreshedTokens)
    else await secureStore.setItem(SESSION_STORAGE_KEYS.refreshedTokens, JSON.stringify(tokens))
    await writeMarker(SESSION_STORAGE_KEYS.sessionWritePending)
    if (!isFreshLogin) return finishTokenRefresh(tokens)
    await setTokens(tokens)
    await removeSignOutMarkers()
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sessionWritePending)
  }

  /** Removes the lock settings and a PIN of older app versions, but not the PIN record. */
  const removeLockSettings = () =>
    settleAll([
      ...[
        SESSION_STORAGE_KEYS.biometricEnabled,
        SESSION_STORAGE_KEYS.biometricUserId,
        SESSION_STORAGE_KEYS.pinEnabled,
        SESSION_STORAGE_KEYS.pinPromptDismissed,
        SESSION_STORAGE_KEYS.pinUserId,
        SESSION_STORAGE_KEYS.legacyPinSalt,
      ].map(key => keyValueStore.removeItem(key)),
      deleteSecret(SESSION_STORAGE_KEYS.legacyPin),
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
    finishTokenRefresh,
    getRefreshedTokens: async () =>
      readTokens(await secureStore.getItem(SESSION_STORAGE_KEYS.refreshedTokens)),
    offlineAccount,
    getSession,
    persistFingerprint,
    createFingerprint: () => crypto.randomUUID(),
    writeMarker,
    removeSignOutMarkers,
    removeLockSettings,

    /** Removes both tokens and all lock data. */
    removeCredentials: () =>
      settleAll([
        pin.removeLocalPin(),
        deleteAccessTokenSecret(),
        deleteDeviceSessionTokenSecret(),
        keyValueStore.removeItem(SESSION_STORAGE_KEYS.pinServerEnabled),
        removeLockSettings(),
      ]),
  }
}
