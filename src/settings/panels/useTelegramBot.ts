import {useEffect, useRef, useState} from 'react'
import {getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import {getExternalPageStubUrl} from '@/auth/api/providerBrowser'
import {readUserProfile} from '@/auth/session/record'
import type {ApiFetch, UserProfile} from '@/auth/types'
import {showAlert} from '@/platform/alerts'
import {systemClock} from '@/platform/clock'
import {links} from '@/platform/links'
import {settingsCopy} from '../copy'
import {
  getTelegramNativeStartLink,
  getTelegramStartLink,
  isTelegramBotConnected,
} from '../integrations/telegramBot'
import {updateCachedSettingsData} from '../settingsCache'
import {normalizeSettings, type UserSettings} from '../userSettings'
import type {IntegrationActions} from './useIntegrationActions'

const POLL_INTERVAL_MS = 3000

interface TelegramBotOptions {
  apiFetch: ApiFetch
  settings: UserSettings
  user: UserProfile | null
  /** Receives the settings and user without the bot. */
  onUnlinked: (settings: UserSettings, user: UserProfile | null) => void
  actions: IntegrationActions
}

async function openChat(link: string) {
  const stubUrl = getExternalPageStubUrl('telegram-bot', link)
  if (stubUrl) return links.openUrl(stubUrl)
  try {
    await links.openUrl(getTelegramNativeStartLink(link) ?? link)
  } catch {
    await links.openUrl(link)
  }
}

export function useTelegramBot({
  apiFetch,
  settings,
  user,
  onUnlinked,
  actions,
}: TelegramBotOptions) {
  const {isWatching, watch, stopWatching} = useBotConnectionPolling(apiFetch)
  const {run} = actions
  const copy = settingsCopy.integrations

  async function startChat() {
    const link = getTelegramStartLink(await apiFetch('/telegram/link', {method: 'POST'}))
    if (!link) throw new UserFacingError(copy.telegramBotLinkError)
    await openChat(link)
    watch()
  }

  async function unlink() {
    const send = sendOnce(apiFetch, {
      async findResult(read) {
        const {botStatus} = (await read('/user-settings')) as Partial<UserSettings>
        if (!botStatus) throw new TypeError('The reply holds no status')
        return !isTelegramBotConnected({botStatus})
      },
    })
    await send('/auth/link/telegram-bot', {method: 'DELETE'})
    stopWatching()
    const remainingProviders = user?.authProviders?.filter(
      ({provider}) => provider !== 'telegram-bot',
    )
    onUnlinked(
      normalizeSettings({...settings, botStatus: 'none', telegramNotificationsEnabled: false}),
      user && {...user, authProviders: remainingProviders},
    )
    try {
      const [newSettings, newUser] = await Promise.all([
        apiFetch('/user-settings'),
        apiFetch('/users/me'),
      ])
      onUnlinked(normalizeSettings(newSettings), readUserProfile(newUser) ?? user)
    } catch {
      // The optimistic update is already correct.
    }
  }

  return {
    isConnected: isTelegramBotConnected(settings),
    isWatching,
    connect: () =>
      run('connect', startChat, error =>
        error instanceof UserFacingError ? error.message : copy.telegramBotConnectError,
      ),
    disconnect: () =>
      showAlert(copy.telegramBot, copy.telegramBotDisconnectQuestion, [
        {text: settingsCopy.dialogs.deleteCancel, style: 'cancel'},
        {
          text: copy.disconnect,
          style: 'destructive',
          onPress: () =>
            void run('disconnect', unlink, error =>
              getUserFacingMessage(error, copy.telegramBotDisconnectError),
            ),
        },
      ]),
  }
}

/** Polls until the bot is connected or the panel is unmounted. */
function useBotConnectionPolling(apiFetch: ApiFetch) {
  const [isWatching, setWatching] = useState(false)
  const stop = useRef(() => {})
  useEffect(() => () => stop.current(), [])

  function watch() {
    stop.current()
    let isActive = true
    let timer: ReturnType<typeof setTimeout> | undefined
    stop.current = () => {
      isActive = false
      clearTimeout(timer)
      setWatching(false)
    }
    async function check() {
      try {
        const settings = normalizeSettings(await apiFetch('/user-settings'))
        if (!isActive) return
        updateCachedSettingsData({settings, baseLoadedAt: systemClock.now()})
        if (isTelegramBotConnected(settings)) stop.current()
      } catch {
        // Ignore the error: the next check may succeed.
      }
      if (isActive) timer = setTimeout(() => void check(), POLL_INTERVAL_MS)
    }
    setWatching(true)
    void check()
  }
  return {isWatching, watch, stopWatching: () => stop.current()}
}
