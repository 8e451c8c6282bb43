import {isRecord} from '@/auth/api/errors'
import {withTimeout} from '@/auth/api/timeout'
import {syncDeviceSettings} from '@/auth/AuthProvider'
import {readUserProfile} from '@/auth/session/record'
import type {ApiFetch, UserProfile} from '@/auth/types'
import type {AppLocale} from '@/i18n/locale'
import {systemClock} from '@/platform/clock'
import {createStore} from '@/platform/createStore'
import {createSerialQueue} from '@/platform/createSerialQueue'
import {DEFAULT_SETTINGS, normalizeSettings, type UserSettings} from './userSettings'

/** In-memory cache of settings and profile, so that the settings screen opens without a request. */
export interface SettingsData {
  settings: UserSettings
  user: UserProfile | null
  /** When the settings were last loaded or saved; null while they are defaults. */
  baseLoadedAt: number | null
  /** The device language that the account had when its settings were loaded. */
  deviceLanguage: AppLocale | null
}

type User = UserProfile | null | undefined

const emptySettingsData: SettingsData = {
  settings: DEFAULT_SETTINGS,
  user: null,
  baseLoadedAt: null,
  deviceLanguage: null,
}

const cache = createStore(emptySettingsData)
let preload: Promise<SettingsData> | undefined

/** The last settings received from the service, without unconfirmed changes. */
let remoteSettings: UserSettings = DEFAULT_SETTINGS
/** Changes in flight, oldest first. They are applied on top of `remoteSettings`. */
let unconfirmedChanges: readonly Partial<UserSettings>[] = []
const enqueueSave = createSerialQueue()
/** Incremented at the start and end of each save; a load that overlaps one may be stale. */
let saveRevision = 0

/** Users without an ID or email are treated as the same user. */
function areDifferentUsers(first: User, second: User) {
  const identities = [first?.id || first?.email, second?.id || second?.email]
  return identities.every(Boolean) && identities[0] !== identities[1]
}

export const getCachedSettingsData = cache.get

export const subscribeToSettingsData = (listener: (data: SettingsData) => void) =>
  cache.subscribe(() => listener(cache.get()))

export function updateCachedSettingsData(change: Partial<SettingsData>): SettingsData {
  if (change.settings) remoteSettings = normalizeSettings(change.settings)
  const settings: UserSettings = Object.assign({...remoteSettings}, ...unconfirmedChanges)
  cache.set({...cache.get(), ...change, settings})
  return cache.get()
}

export function resetSettingsDataForUserChange(user: User) {
  if (!areDifferentUsers(cache.get().user, user)) return
  unconfirmedChanges = []
  remoteSettings = DEFAULT_SETTINGS
  cache.set({...emptySettingsData, user: user ?? null})
}

/** Returns whether the user has changed since the request was made. */
export const isStaleUserResponse = (user: User) => areDifferentUsers(cache.get().user, user)

export async function loadBaseSettingsData(apiFetch: ApiFetch, user: User): Promise<SettingsData> {
  resetSettingsDataForUserChange(user)
  const deviceLanguage = await syncDeviceSettings()
  const revisionBefore = saveRevision
  const read = withTimeout(apiFetch)
  const [settings, profile] = await Promise.all([read('/user-settings'), read('/users/me')])
  const replyUser = readUserProfile(profile) ?? user ?? null
  if (isStaleUserResponse(replyUser)) return cache.get()
  if (revisionBefore !== saveRevision) return updateCachedSettingsData({user: replyUser})
  // The service sends an empty response for an account without stored settings.
  if (!isRecord(settings ?? {})) throw new TypeError('The reply holds no settings')
  return updateCachedSettingsData({
    settings: normalizeSettings(settings),
    user: replyUser,
    baseLoadedAt: systemClock.now(),
    deviceLanguage,
  })
}

/**
 * Merges a save's response into the known settings. The response may contain the whole record, only
 * the changed fields, or neither. In a whole record, missing working days mean the default ones.
 */
function mergeSavedSettings(change: Partial<UserSettings>, reply: unknown): UserSettings {
  const saved = isRecord(reply) ? reply : {}
  const isWholeRecord = Object.keys(DEFAULT_SETTINGS).some(
    name => name in saved && !(name in change),
  )
  const {workingDays} = isWholeRecord ? DEFAULT_SETTINGS : remoteSettings
  return {...remoteSettings, workingDays, ...change, ...saved}
}

/**
 * Optimistic update: applies the change immediately and sends it after earlier ones. On failure it
 * is rolled back and the promise rejects.
 */
export function saveSettings(apiFetch: ApiFetch, change: Partial<UserSettings>): Promise<void> {
  const {user} = cache.get()
  const end = () => {
    unconfirmedChanges = unconfirmedChanges.filter(other => other !== change)
    saveRevision += 1
  }
  unconfirmedChanges = [...unconfirmedChanges, change]
  saveRevision += 1
  updateCachedSettingsData({})
  return enqueueSave(async () => {
    try {
      const body = JSON.stringify(change)
      const reply = await withTimeout(apiFetch)('/user-settings', {method: 'PATCH', body})
      end()
      if (isStaleUserResponse(user)) return
      updateCachedSettingsData({
        settings: mergeSavedSettings(change, reply),
        baseLoadedAt: systemClock.now(),
      })
    } catch (error) {
      end()
      if (!isStaleUserResponse(user)) updateCachedSettingsData({})
      throw error
    }
  })
}

/**
 * Loads the settings in advance; concurrent calls share one request. Never rejects: on failure the
 * cache is unchanged.
 */
export function preloadSettingsData(apiFetch: ApiFetch, user: User): Promise<SettingsData> {
  resetSettingsDataForUserChange(user)
  preload ??= loadBaseSettingsData(apiFetch, user)
    .catch(() => {})
    .then(() => {
      preload = undefined
      return cache.get()
    })
  return preload
}
