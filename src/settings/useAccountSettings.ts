import {useEffect, useEffectEvent, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {tellFailure} from '@/auth/api/tellFailure'
import {useAuth} from '@/auth/AuthProvider'
import {i18n} from '@/i18n/i18n'
import {systemClock} from '@/platform/clock'
import {settingsCopy} from './copy'
import {
  getCachedSettingsData,
  loadBaseSettingsData,
  preloadSettingsData,
  resetSettingsDataForUserChange,
  subscribeToSettingsData,
  updateCachedSettingsData,
} from './settingsCache'
import type {UserSettings} from './userSettings'

export type PatchSettings = (change: Partial<UserSettings>) => Promise<void>

/**
 * The account's settings and profile while the settings are open: what is in the cache at once, what
 * the service has soon after. The app's language follows them.
 */
export function useAccountSettings() {
  const {apiFetch, isAuthenticated, isBootstrapping, user} = useAuth()
  const data = useSyncExternalStore(subscribeToSettingsData, getCachedSettingsData)
  const [isLoading, setLoading] = useState(false)
  const [isSaving, setSaving] = useState(false)
  const [loadFailure, setLoadFailure] = useState<unknown>(null)

  // Before anything is painted: what is in the cache may be another account's.
  useLayoutEffect(() => {
    if (!user) return
    resetSettingsDataForUserChange(user)
    updateCachedSettingsData({user})
  }, [user])

  useEffect(() => {
    // Until the first load the cache holds a default language that nobody chose.
    if (data.baseLoadedAt !== null && data.settings.lang) i18n.chooseLanguage(data.settings.lang)
  }, [data])

  async function loadSettings() {
    if (isBootstrapping || !isAuthenticated) return
    setLoading(true)
    setLoadFailure(null)
    try {
      await loadBaseSettingsData(apiFetch, user)
    } catch (error) {
      setLoadFailure(error)
    }
    setLoading(false)
  }

  const load = useEffectEvent(() => {
    if (getCachedSettingsData().baseLoadedAt === null) void loadSettings()
    else void preloadSettingsData(apiFetch, user)
  })
  useEffect(() => {
    if (isAuthenticated && !isBootstrapping) load()
  }, [apiFetch, isAuthenticated, isBootstrapping, user])

  const patchSettings: PatchSettings = async change => {
    setSaving(true)
    updateCachedSettingsData({settings: {...getCachedSettingsData().settings, ...change}})
    if (change.lang) i18n.chooseLanguage(change.lang)
    try {
      const body = JSON.stringify(change)
      const reply = await apiFetch('/user-settings', {method: 'PATCH', body})
      updateCachedSettingsData({
        settings: reply as UserSettings,
        baseLoadedAt: systemClock.now(),
      })
    } catch (error) {
      tellFailure(settingsCopy.misc.saveFailedTitle, error, settingsCopy.misc.tryAgain)
      await loadSettings()
    }
    setSaving(false)
  }

  return {
    settings: data.settings,
    user: data.user ?? user,
    /** Nothing of this account is here yet. */
    isFirstLoad: isLoading && data.baseLoadedAt === null,
    isSaving,
    /** Why the last load failed; null when it did not. */
    loadFailure,
    patchSettings,
  }
}
