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

/** What the settings show at once when they open. Lives as long as the app runs. */
export interface SettingsData {
  settings: UserSettings
  user: UserProfile | null
  /** When these were last loaded or saved; null while only the defaults are here. */
  baseLoadedAt: number | null
  /** The device language that the account had received when these were loaded. */
  deviceLanguage: AppLocale | null
}

type User = UserProfile | null | undefined

const empty: SettingsData = {
  settings: DEFAULT_SETTINGS,
  user: null,
  baseLoadedAt: null,
  deviceLanguage: null,
}

const cache = createStore(empty)
let preload: Promise<SettingsData> | undefined

/** As the service last told them. */
let remoteSettings: UserSettings = DEFAULT_SETTINGS
/** Changes that the service hasn't answered yet, in their order. Each is shown all the same. */
let unconfirmedChanges: readonly Partial<UserSettings>[] = []
const inTurn = createSerialQueue()
/** Tells a load that what it brings may be older than what was saved since it began. */
let saveSteps = 0

/** A user who can't be told apart counts as the same one. */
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
  cache.set({...empty, user: user ?? null})
}

/** The reply to a request that an earlier user made. */
export const isStaleUserResponse = (user: User) => areDifferentUsers(cache.get().user, user)

export async function loadBaseSettingsData(apiFetch: ApiFetch, user: User): Promise<SettingsData> {
  resetSettingsDataForUserChange(user)
  const deviceLanguage = await syncDeviceSettings()
  const stepsBefore = saveSteps
  const read = withTimeout(apiFetch)
  const [settings, profile] = await Promise.all([read('/user-settings'), read('/users/me')])
  const replyUser = readUserProfile(profile) ?? user ?? null
  if (isStaleUserResponse(replyUser)) return cache.get()
  if (stepsBefore !== saveSteps) return updateCachedSettingsData({user: replyUser})
  // An account without stored settings has an empty reply.
  if (!isRecord(settings ?? {})) throw new TypeError('The reply holds no settings')
  return updateCachedSettingsData({
    settings: normalizeSettings(settings),
    user: replyUser,
    baseLoadedAt: systemClock.now(),
    deviceLanguage,
  })
}

/**
 * The settings after `change` was saved. The reply may hold the whole record, the changed fields or nothing of
 * both, so it is merged into the known settings. A whole record without working days has none.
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
 * Shows the change at once and sends it after those before it. Rejects when it wasn't saved, and shows what
 * was there before.
 */
export function saveSettings(apiFetch: ApiFetch, change: Partial<UserSettings>): Promise<void> {
  const {user} = cache.get()
  const end = () => {
    unconfirmedChanges = unconfirmedChanges.filter(other => other !== change)
    saveSteps += 1
  }
  unconfirmedChanges = [...unconfirmedChanges, change]
  saveSteps += 1
  updateCachedSettingsData({})
  return inTurn(async () => {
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

/** Loads ahead, once for all who ask meanwhile. Never rejects: without a reply the cache stays as it is. */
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
