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

/** Tells a failure itself, so it never rejects. */
export type PatchSettings = (change: Partial<UserSettings>) => Promise<void>

/**
 * The account's settings and profile while the settings are open: what is in the cache at once, what
 * the service has soon after. The app's language follows them.
 */
export function useAccountSettings() {
  const {apiFetch, isAuthenticated, isBootstrapping, refreshUser, user} = useAuth()
  const data = useSyncExternalStore(subscribeToSettingsData, getCachedSettingsData)
  const {resolvedLanguage} = useTranslation()
  const isLoaded = data.baseLoadedAt !== null
  // Until the account has this device's new language, its settings hold the previous one.
  const isLanguageCurrent = data.deviceLanguage === getAppLocale()
  const [isLoading, setLoading] = useState(false)
  const [savesUnderWay, setSavesUnderWay] = useState(0)
  const [loadFailure, setLoadFailure] = useState<unknown>(null)

  // Before anything is painted: what is in the cache may be another account's.
  useLayoutEffect(() => {
    if (!user) return
    resetSettingsDataForUserChange(user)
    updateCachedSettingsData({user})
  }, [user])

  useEffect(() => {
    // Read from the cache, since `data` may still be the previous account's in the first render.
    const {settings, deviceLanguage} = getCachedSettingsData()
    const {lang} = settings
    // Another client may have chosen a language that this one doesn't speak.
    if (deviceLanguage === getAppLocale() && isSupportedAppLocale(lang)) i18n.chooseLanguage(lang)
  }, [data])

  async function loadSettings(read = apiFetch) {
    if (isBootstrapping || !isAuthenticated) return
    setLoading(true)
    setLoadFailure(null)
    try {
      await loadBaseSettingsData(read, user)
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
  // The connection may stand while the service answers nothing else for a moment.
  const [retries] = useState(() => createRetryScheduler(retryFailedLoad, systemClock))
  useEffect(() => {
    if (loadFailure !== null) retries.scheduleRetry()
    else if (!isLoading) retries.reset()
    return retries.stop
  }, [isLoading, loadFailure, retries])

  const patchSettings: PatchSettings = async change => {
    setSavesUnderWay(count => count + 1)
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
      // The service has answered with all of them.
      setLoadFailure(null)
    } catch (error) {
      if (change.lang && i18n.resolvedLanguage === change.lang)
        i18n.chooseLanguage(resolvedLanguage)
      showErrorAlert(settingsCopy.misc.saveFailedTitle, error, settingsCopy.misc.tryAgain)
    }
    setSavesUnderWay(count => count - 1)
  }

  /** The session reads its own copy anew and needn't be waited for. */
  const refreshSession = () => void refreshUser().catch(() => {})

  return {
    settings: isLanguageCurrent ? data.settings : {...data.settings, lang: resolvedLanguage},
    user: data.user ?? user,
    /** What is shown is the account's own, and not just how everybody begins. */
    isLoaded,
    /** Nothing of this account is here yet. */
    isFirstLoad: isLoading && !isLoaded,
    isSaving: savesUnderWay > 0,
    /** Why the last load failed; null when it did not. */
    loadFailure,
    loadSettings: () => loadSettings(),
    patchSettings,
    /** With what the service has answered. */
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
