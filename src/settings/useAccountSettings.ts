import {useEffect, useEffectEvent, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {sendOnce} from '@/auth/api/sendOnce'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {readUserProfile} from '@/auth/session/record'
import type {UserProfile} from '@/auth/types'
import {useDataSelector} from '@/data/context'
import {isDeepEqual} from '@/data/model/lists'
import {i18n, useTranslation} from '@/i18n/i18n'
import {getAppLocale, isSupportedAppLocale} from '@/i18n/locale'
import {systemClock} from '@/platform/clock'
import {createRetryScheduler} from '@/platform/createRetryScheduler'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {settingsCopy} from './copy'
import {
  getCachedSettingsData,
  loadBaseSettingsData,
  preloadSettingsData,
  resetSettingsDataForUserChange,
  saveSettings,
  subscribeToSettingsData,
  updateCachedSettingsData,
} from './settingsCache'
import type {UserSettings} from './userSettings'

/** Never rejects: shows an alert on failure. */
export type PatchSettings = (change: Partial<UserSettings>) => Promise<void>

/**
 * Settings and profile for the settings screen: cached values first, then the service's. Also
 * applies the saved language to the app.
 */
export function useAccountSettings() {
  const {apiFetch, isAuthenticated, isBootstrapping, refreshUser, user} = useAuth()
  const data = useSyncExternalStore(subscribeToSettingsData, getCachedSettingsData)
  const {resolvedLanguage} = useTranslation()
  const isLoaded = data.baseLoadedAt !== null
  // After the device language changed, the loaded settings contain the old one until the account is
  // updated.
  const isLanguageCurrent = data.deviceLanguage === getAppLocale()
  const [isLoading, setLoading] = useState(false)
  const [pendingSaves, setPendingSaves] = useState(0)
  const [loadFailure, setLoadFailure] = useState<unknown>(null)

  // A layout effect, so that another account's cached settings are never painted.
  useLayoutEffect(() => {
    if (!user) return
    resetSettingsDataForUserChange(user)
    updateCachedSettingsData({user})
  }, [user])

  useEffect(() => {
    // Read from the cache, because in the first render `data` may belong to the previous account.
    const {settings, deviceLanguage} = getCachedSettingsData()
    // Another client may have saved a regional tag such as "es-MX", or a language that this app lacks.
    const lang = settings.lang.split('-')[0]!
    if (deviceLanguage === getAppLocale() && isSupportedAppLocale(lang)) i18n.chooseLanguage(lang)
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

  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  const retryFailedLoad = useLatestCallback(() => {
    if (loadFailure !== null) void loadSettings()
  })
  useEffect(
    () => subscribeRealtime('connect', retryFailedLoad),
    [subscribeRealtime, retryFailedLoad],
  )
  // Also retry on a timer: the socket may stay connected while requests fail.
  const [retries] = useState(() => createRetryScheduler(retryFailedLoad, systemClock))
  useEffect(() => {
    if (loadFailure !== null) retries.scheduleRetry()
    else if (!isLoading) retries.reset()
    return retries.stop
  }, [isLoading, loadFailure, retries])

  const patchSettings: PatchSettings = async change => {
    setPendingSaves(count => count + 1)
    if (change.lang) i18n.chooseLanguage(change.lang)
    const send = sendOnce(apiFetch, {
      async findResult(read) {
        const stored = (await read('/user-settings')) as Partial<UserSettings>
        const isStored = Object.entries(change).every(([name, value]) =>
          isDeepEqual(stored[name], value),
        )
        return isStored && stored
      },
    })
    try {
      await saveSettings(send, change)
      // The service responds with the whole settings record.
      setLoadFailure(null)
    } catch (error) {
      if (change.lang && i18n.resolvedLanguage === change.lang)
        i18n.chooseLanguage(resolvedLanguage)
      showErrorAlert(settingsCopy.misc.saveFailedTitle, error, settingsCopy.misc.tryAgain)
      // The service may have applied the change although its response was lost.
      void loadSettings()
    }
    setPendingSaves(count => count - 1)
  }

  /** Updates the session's copy of the user in the background. */
  const refreshSession = () => void refreshUser().catch(() => {})

  return {
    settings: isLanguageCurrent ? data.settings : {...data.settings, lang: resolvedLanguage},
    user: data.user ?? user,
    /** False while the settings are defaults. */
    isLoaded,
    /** True while the first load is in progress. */
    isFirstLoad: isLoading && !isLoaded,
    isSaving: pendingSaves > 0,
    /** The error of the last load, or null. */
    loadFailure,
    loadSettings,
    patchSettings,
    /** Takes the response of a request that changed the user. */
    onUserUpdated: (reply: unknown) => {
      const updated = readUserProfile(reply)
      if (updated) updateCachedSettingsData({user: updated})
      refreshSession()
    },
    onTelegramBotUnlinked: (settings: UserSettings, updated: UserProfile | null) => {
      updateCachedSettingsData({settings, user: updated, baseLoadedAt: systemClock.now()})
      refreshSession()
    },
  }
}

export type AccountSettings = ReturnType<typeof useAccountSettings>
