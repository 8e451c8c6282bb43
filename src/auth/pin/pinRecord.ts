import {sha256} from '@noble/hashes/sha2.js'
import type {Clock, DeviceCrypto, SecureStore} from '@/platform/types'

export const LOCAL_PIN_KEY = 'tandeo.mobile.pin.local.v1'
export const LOCAL_PIN_VERSION = 4
const LEGACY_PIN_ATTEMPTS_KEY = 'tandeo.mobile.pin.legacy_attempts.v1'
export const OFFLINE_ACCOUNT_KEY = 'tandeo.mobile.auth.offline_account.v1'

const SALT_BYTES = 16
export const MAX_PIN_FAILURES = 10
const FAILURES_WITHOUT_COOLDOWN = 4
const FIRST_COOLDOWN_MS = 30_000
const MAX_COOLDOWN_MS = 300_000

/** Failed attempts, and when the next one is allowed. */
interface PinAttempts {
  userId: string
  failures: number
  /** Milliseconds since the epoch; 0 if there is no cooldown. */
  retryAt: number
}

/** Attempts at a PIN stored by an older app version that has not been migrated yet. */
export type LegacyPinAttempts = PinAttempts

/** The stored hash of the PIN. The digits are never stored. */
export interface LocalPinRecord extends PinAttempts {
  version: typeof LOCAL_PIN_VERSION
  salt: string
  /** SHA-256 of the hex salt followed by the digits. */
  verifier: string
}

const digest = (text: string) => sha256(new TextEncoder().encode(text))

const toHex = (bytes: Uint8Array) =>
  Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')

export const isValidPin = (pin: string): boolean => /^\d{4,6}$/.test(pin)

/** Compares in constant time, to prevent timing attacks. */
export function timingSafeEqual(a: ArrayLike<number>, b: ArrayLike<number>): boolean {
  let difference = a.length ^ b.length
  for (let i = 0; i < Math.max(a.length, b.length); i++) difference |= (a[i] ?? 0) ^ (b[i] ?? 0)
  return difference === 0
}

const isCount = (value: unknown): value is number => Number.isInteger(value) && Number(value) >= 0

/** Returns the stored record, or null if it is missing or invalid. */
export function readPinRecord(text: string | null | undefined): LocalPinRecord | null {
  if (!text) return null
  let record: Partial<Record<keyof LocalPinRecord, unknown>> | null
  try {
    record = JSON.parse(text) as typeof record
  } catch {
    return null
  }
  const isValid =
    typeof record === 'object' &&
    record !== null &&
    record.version === LOCAL_PIN_VERSION &&
    typeof record.userId === 'string' &&
    record.userId !== '' &&
    typeof record.salt === 'string' &&
    /^[0-9a-f]{32}$/.test(record.salt) &&
    typeof record.verifier === 'string' &&
    /^[0-9a-f]{64}$/.test(record.verifier) &&
    isCount(record.failures) &&
    Number.isFinite(record.retryAt) &&
    Number(record.retryAt) >= 0
  return isValid ? (record as LocalPinRecord) : null
}

export const derivePinVerifier = (pin: string, salt: string): Uint8Array => digest(salt + pin)

export async function createLocalPin(
  pin: string,
  userId: string,
  bytes: Uint8Array,
): Promise<LocalPinRecord> {
  if (!isValidPin(pin) || userId === '' || bytes.length !== SALT_BYTES)
    throw new Error('LOCAL_PIN_INVALID')
  const salt = toHex(bytes)
  return {
    version: LOCAL_PIN_VERSION,
    userId,
    salt,
    verifier: toHex(derivePinVerifier(pin, salt)),
    failures: 0,
    retryAt: 0,
  }
}

export function assertPinAttemptAllowed(record: PinAttempts, userId: string, now: number): void {
  if (record.userId !== userId) throw new Error('LOCAL_PIN_ACCOUNT_MISMATCH')
  if (record.failures >= MAX_PIN_FAILURES) throw new Error('LOCAL_PIN_REAUTH_REQUIRED')
  if (record.retryAt > now) throw new Error('LOCAL_PIN_COOLDOWN')
}

/** Setting the device's clock back would extend the cooldown, so it is limited to the maximum. */
const limitCooldown = <Record extends PinAttempts>(record: Record, now: number): Record =>
  record.retryAt > now + MAX_COOLDOWN_MS ? {...record, retryAt: now + MAX_COOLDOWN_MS} : record

export function nextPinFailure(
  failures: number,
  now: number,
): Pick<PinAttempts, 'failures' | 'retryAt'> {
  if (failures <= FAILURES_WITHOUT_COOLDOWN) return {failures, retryAt: 0}
  const wait = Math.min(
    MAX_COOLDOWN_MS,
    FIRST_COOLDOWN_MS * 2 ** (failures - FAILURES_WITHOUT_COOLDOWN - 1),
  )
  return {failures, retryAt: now + wait}
}

/** Checks a PIN without storing anything. The caller must save the returned record in either case. */
export async function verifyLocalPin(
  record: LocalPinRecord,
  pin: string,
  userId: string,
  now: number,
): Promise<{valid: boolean; record: LocalPinRecord}> {
  assertPinAttemptAllowed(record, userId, now)
  const expected = (record.verifier.match(/../g) ?? []).map(byte => parseInt(byte, 16))
  const valid = isValidPin(pin) && timingSafeEqual(derivePinVerifier(pin, record.salt), expected)
  return {valid, record: {...record, ...nextPinFailure(valid ? 0 : record.failures + 1, now)}}
}

/** Returns a hash of the credentials, which binds a stored account to them without revealing them. */
export function accountCredentialBinding(
  accessToken: string | null,
  deviceSessionToken: string | null,
): string | null {
  const credential = deviceSessionToken || accessToken
  return credential ? toHex(digest(credential)) : null
}

/** Stores the PIN record in the device's secure storage, without transfer to other devices. */
export function createPinStorage(secureStore: SecureStore, crypto: DeviceCrypto, clock: Clock) {
  const options = {thisDeviceOnly: true}
  const saveLocalPin = (record: LocalPinRecord) =>
    secureStore.setItem(LOCAL_PIN_KEY, JSON.stringify(record), options)
  const saveLegacyPinAttempts = (record: LegacyPinAttempts) =>
    secureStore.setItem(LEGACY_PIN_ATTEMPTS_KEY, JSON.stringify(record), options)

  return {
    async getLocalPin(): Promise<LocalPinRecord | null> {
      const stored = readPinRecord(await secureStore.getItem(LOCAL_PIN_KEY, options))
      if (!stored) return null
      const record = limitCooldown(stored, clock.now())
      // Saved, because otherwise the limit would move with every read.
      if (record !== stored) await saveLocalPin(record)
      return record
    },
    saveLocalPin,

    async enrollLocalPin(pin: string, userId: string): Promise<LocalPinRecord> {
      const record = await createLocalPin(pin, userId, crypto.randomBytes(SALT_BYTES))
      await saveLocalPin(record)
      return record
    },

    async removeLocalPin(): Promise<void> {
      await secureStore.removeItem(LOCAL_PIN_KEY, options)
      await secureStore.removeItem(LEGACY_PIN_ATTEMPTS_KEY, options)
    },

    async getLegacyPinAttempts(userId: string): Promise<LegacyPinAttempts> {
      const text = await secureStore.getItem(LEGACY_PIN_ATTEMPTS_KEY, options)
      if (!text) return {userId, failures: 0, retryAt: 0}
      const stored = JSON.parse(text) as LegacyPinAttempts | null
      if (!isCount(stored?.failures) || !Number.isFinite(stored?.retryAt))
        throw new Error('LOCAL_PIN_STORAGE_INVALID')
      const record = limitCooldown(stored as LegacyPinAttempts, clock.now())
      if (record !== stored) await saveLegacyPinAttempts(record)
      return record
    },
    saveLegacyPinAttempts,
  }
}
