import {useEffect, useEffectEvent, useState} from 'react'
import {
  ApiError,
  getUserFacingMessage,
  readableReasonOrEmpty,
  UserFacingError,
} from '@/auth/api/errors'
import {sendOnce} from '@/auth/api/sendOnce'
import {parseUrl} from '@/auth/api/origin'
import type {ApiFetch} from '@/auth/types'
import {
  getGoogleCalendarAuthorizationUrl,
  getGoogleCalendarStatus,
  type GoogleCalendarStatus,
  syncGoogleCalendar,
} from '@/calendar/googleCalendar'
import {authBrowser} from '@/platform/authBrowser'
import {createAppUrl} from '@/platform/links'
import {settingsCopy} from '../copy'
import type {IntegrationActions} from './useIntegrationActions'

const SUCCESS_SHOWN_MS = 4000

interface GoogleCalendarOptions {
  apiFetch: ApiFetch
  /** Set when Google's authorization page has led back to the settings. */
  hasReturned: boolean
  onReturnHandled?: () => void
  refreshEvents: () => Promise<void>
  actions: IntegrationActions
}

export function useGoogleCalendar({
  apiFetch,
  hasReturned,
  onReturnHandled,
  refreshEvents,
  actions,
}: GoogleCalendarOptions) {
  const [status, setStatus] = useState<GoogleCalendarStatus | null>(null)
  const [isStatusLoading, setStatusLoading] = useState(true)
  const [successText, setSuccessText] = useState<string | null>(null)
  const {run, setErrorText} = actions
  const copy = settingsCopy.integrations

  async function loadStatus() {
    setErrorText(null)
    const loaded = await getGoogleCalendarStatus(apiFetch)
    setStatus(loaded)
    return loaded
  }

  async function syncAndReload() {
    await syncGoogleCalendar(apiFetch)
    await refreshEvents()
    return loadStatus()
  }

  async function explainSyncFailure(error: unknown) {
    // 401: the calendar may have been disconnected, so reload the status.
    if (error instanceof ApiError && error.status === 401) await loadStatus().catch(() => {})
    return copy.googleCalendarSyncError
  }

  /**
   * Called after Google's authorization page has led back. The service knows whether access was
   * granted.
   */
  async function completeConnection({connected}: GoogleCalendarStatus) {
    actions.setOpenId('googleCalendar')
    if (connected) {
      await run(
        'sync',
        async () => {
          const {connected: isConnected} = await syncAndReload()
          if (isConnected) setSuccessText(copy.googleCalendarConnected)
          else setErrorText(copy.googleCalendarConnectError)
        },
        explainSyncFailure,
      )
    } else setErrorText(copy.googleCalendarConnectError)
    onReturnHandled?.()
  }

  const initialize = useEffectEvent(async () => {
    try {
      const loaded = await loadStatus()
      if (hasReturned) await completeConnection(loaded)
    } catch {
      setErrorText(copy.googleCalendarStatusError)
      if (hasReturned) onReturnHandled?.()
    }
    setStatusLoading(false)
  })
  useEffect(() => void initialize(), [])

  useEffect(() => {
    if (successText === null) return
    const timer = setTimeout(() => setSuccessText(null), SUCCESS_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [successText])

  async function requestAuthorization() {
    const returnUrl = createAppUrl('/settings/integrations', {googleCalendar: 'callback'})
    const url = (await getGoogleCalendarAuthorizationUrl(apiFetch, returnUrl))?.url
    if (!url?.trim()) throw new UserFacingError(settingsCopy.misc.googleLinkMissing)
    const result = await authBrowser.openAuthSession(url, returnUrl)
    if (result.type !== 'success') return
    const refusal = parseUrl(result.url)?.searchParams.get('error')
    if (refusal) throw new UserFacingError(readableReasonOrEmpty(refusal))
    await completeConnection(await loadStatus())
  }

  return {
    status,
    isStatusLoading,
    successText,
    connect: () =>
      run('connect', requestAuthorization, error =>
        getUserFacingMessage(error, copy.googleCalendarConnectError),
      ),
    sync: () => run('sync', syncAndReload, explainSyncFailure),
    disconnect: () =>
      run(
        'disconnect',
        async () => {
          const send = sendOnce(apiFetch, {
            findResult: async read => (await getGoogleCalendarStatus(read)).connected === false,
          })
          await send('/google-calendar/disconnect', {method: 'DELETE'})
          setStatus(before => before && {...before, connected: false})
          await loadStatus().catch(() => {})
        },
        () => copy.googleCalendarDisconnectError,
      ),
  }
}
