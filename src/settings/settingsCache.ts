import type {ApiFetch, UserProfile} from '@/auth/types'
import {systemClock} from '@/platform/clock'
import {DEFAULT_SETTINGS, normalizeSettings, type UserSettings} from './userSettings'

/** What the settings show at once when they open. Lives as long as the app runs. */
export interface SettingsData {
  settings: UserSettings
  user: UserProfile | null
  /** When these were last loaded or saved; null while only the defaults are here. */
  baseLoadedAt: number | null
}

type User = UserProfile | null | undefined
type Listener = (data: SettingsData) => void

const empty: SettingsData = {settings: DEFAULT_SETTINGS, user: null, baseLoadedAt: null}

let cached = empty
let preload: Promise<SettingsData> | undefined
const listeners = new Set<Listener>()

function publish(next: SettingsData) {
  cached = next
  listeners.forEach(listener => listener(next))
  return next
}

/** A user who can't be told apart counts as the same one. */
function areDifferentUsers(first: User, second: User) {
  const identities = [first?.id || first?.email, second?.id || second?.email]
  return identities.every(Boolean) && identities[0] !== identities[1]
}

export const getCachedSettingsData = () => cached

export function subscribeToSettingsData(listener: Listener) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const updateCachedSettingsData = (change: Partial<SettingsData>) =>
  publish({
    ...cached,
    ...change,
    settings: change.settings ? normalizeSettings(change.settings) : cached.settings,
  })

export function resetSettingsDataForUserChange(user: User) {
  if (areDifferentUsers(cached.user, user)) publish({...empty, user: user ?? null})
}

/** The reply to a request that an earlier user made. */
export const isStaleUserResponse = (user: User) => areDifferentUsers(cached.user, user)

export async function loadBaseSettingsData(apiFetch: ApiFetch, user: User): Promise<SettingsData> {
  resetSettingsDataForUserChange(user)
  const [settings, profile] = await Promise.all([
    apiFetch('/user-settings') as Promise<Partial<UserSettings> | undefined>,
    apiFetch('/users/me') as Promise<UserProfile | undefined>,
  ])
  const replyUser = profile || user || null
  if (isStaleUserResponse(replyUser)) return cached
  return updateCachedSettingsData({
    settings: normalizeSettings(settings),
    user: replyUser,
    baseLoadedAt: systemClock.now(),
  })
}

/** Loads ahead, once for all who ask meanwhile. Never rejects: without a reply the cache stays as it is. */
export function preloadSettingsData(apiFetch: ApiFetch, user: User): Promise<SettingsData> {
  resetSettingsDataForUserChange(user)
  preload ??= loadBaseSettingsData(apiFetch, user)
    .catch(() => {})
    .then(() => {
      preload = undefined
      return cached
    })
  return preload
}
