import {createSerialQueue} from '@/platform/createSerialQueue'
import type {Clock, DeviceCrypto, KeyValueStore, SecureStore, Tabs} from '@/platform/types'
import {createPinStorage} from '../pin/pinRecord'
import {createOfflineAccountStorage} from './offlineAccount'
import {type SessionValues, type Tokens, readTokens} from './record'

export const SESSION_STORAGE_KEYS = {
  accessToken: 'tandeo.mobile.access_token.v2',
  oldAccessToken: 'tandeo.mobile.access_token',
  deviceSessionToken: 'tandeo.mobile.device_session_token',
  /** Both tokens of a renewal, until each stands in its own place. */
  renewedTokens: 'tandeo.mobile.auth.renewed_tokens',
  fingerprint: 'tandeo.mobile.fingerprint',
  authOrigin: 'tandeo.mobile.auth_origin',
  /** Markers: only their presence counts. While one is there, no start trusts what it finds. */
  loggedOut: 'tandeo.mobile.auth.logged_out',
  sessionInvalidated: 'tandeo.mobile.auth.session_invalidated',
  sessionWritePending: 'tandeo.mobile.auth.session_write_pending',
  /** When a sign-in with a provider was last started here. */
  providerSignInStarted: 'tandeo.mobile.auth.provider_sign_in_started',
  /** The device's own language and time zone when the account was last told of them. */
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
  tabs: Tabs
}) {
  const {secureStore, keyValueStore, crypto, clock, tabs} = platform
  const pin = createPinStorage(secureStore, crypto, clock)
  const offlineAccount = createOfflineAccountStorage(keyValueStore)
  const inTurn = createSerialQueue()

  /** Runs the task after every earlier one, whether those succeeded or failed. */
  const enqueueStorageWrite = <Result>(task: () => Promise<Result>): Promise<Result> =>
    inTurn(() => tabs.runExclusive('tandeo-session-storage', task))

  // The fingerprint is no secret: a device without a working keystore still needs one. An old PIN may
  // have been left in the plain store by the build that wrote it there.
  async function getSecret(key: string): Promise<string | null> {
    try {
      return await secureStore.getItem(key)
    } catch (error) {
      const mayBePlain =
        key === SESSION_STORAGE_KEYS.fingerprint || key === SESSION_STORAGE_KEYS.legacyPin
      const plain = mayBePlain ? await keyValueStore.getItem(key) : null
      // A new one in place of one that can't be read just now would end the session with the service.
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
        SESSION_STORAGE_KEYS.renewedTokens,
      ].map(key => deleteSecret(key)),
    )

  const getDeviceSessionTokenSecret = () =>
    secureStore.getItem(SESSION_STORAGE_KEYS.deviceSessionToken)
  const setDeviceSessionTokenSecret = (token: string) =>
    setSecret(SESSION_STORAGE_KEYS.deviceSessionToken, token)
  const deleteDeviceSessionTokenSecret = () => deleteSecret(SESSION_STORAGE_KEYS.deviceSessionToken)

  const writeMarker = (key: string) => keyValueStore.setItem(key, String(clock.now()))

  /** Both are back with the next fresh sign-in only. */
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

  /** A device whose storage failed at the start signs in with one that stands nowhere yet. */
  async function persistFingerprint(fingerprint: string): Promise<void> {
    const stored = await getSecret(SESSION_STORAGE_KEYS.fingerprint).catch(() => null)
    if (stored !== fingerprint) await setSecret(SESSION_STORAGE_KEYS.fingerprint, fingerprint)
  }

  /** Puts each token of a renewal in its place; when that is cut off, the next start does it again. */
  async function finishRenewal(tokens: Tokens): Promise<void> {
    await offlineAccount.move(await getStoredTokens(), tokens)
    await setTokens(tokens)
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sessionWritePending)
    await secureStore.removeItem(SESSION_STORAGE_KEYS.renewedTokens).catch(() => undefined)
  }

  /**
   * The marker stands while the pair is being written: one that is found at a start means a write
   * that was cut off. A renewal stands whole in a record of its own by then, so the start finishes it;
   * a sign-in begins anew.
   */
  async function persistBearerSessionPair(
    accessToken: string,
    deviceSessionToken: string | null,
    isFreshLogin: boolean,
  ): Promise<void> {
    const tokens = {accessToken, deviceSessionToken}
    if (isFreshLogin) await secureStore.removeItem(SESSION_STORAGE_KEYS.renewedTokens)
    else await secureStore.setItem(SESSION_STORAGE_KEYS.renewedTokens, JSON.stringify(tokens))
    await writeMarker(SESSION_STORAGE_KEYS.sessionWritePending)
    if (!isFreshLogin) return finishRenewal(tokens)
    await setTokens(tokens)
    await removeSignOutMarkers()
    await keyValueStore.removeItem(SESSION_STORAGE_KEYS.sessionWritePending)
  }

  /** The lock's settings and a PIN of an older build; the PIN record itself stays. */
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
    finishRenewal,
    getRenewedTokens: async () =>
      readTokens(await secureStore.getItem(SESSION_STORAGE_KEYS.renewedTokens)),
    offlineAccount,
    getSession,
    persistFingerprint,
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
        keyValueStore.removeItem(SESSION_STORAGE_KEYS.pinServerEnabled),
        removeLockSettings(),
      ]),
  }
}
