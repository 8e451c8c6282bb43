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

interface GoogleCalendarNeeds {
  apiFetch: ApiFetch
  /** The settings were opened by the end of Google's page. */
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
}: GoogleCalendarNeeds) {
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

  async function readCalendar() {
    await syncGoogleCalendar(apiFetch)
    await refreshEvents()
    return loadStatus()
  }

  async function explainSyncFailure(error: unknown) {
    // The connection itself may have ended.
    if (error instanceof ApiError && error.status === 401) await loadStatus().catch(() => {})
    return copy.googleCalendarSyncError
  }

  /** Google's page has led back: whatever it was asked, the service knows the answer. */
  async function completeConnection({connected}: GoogleCalendarStatus) {
    actions.setOpenId('googleCalendar')
    if (connected) {
      await run(
        'sync',
        async () => {
          const {connected: isConnected} = await readCalendar()
          if (isConnected) setSuccessText(copy.googleCalendarConnected)
          else setErrorText(copy.googleCalendarConnectError)
        },
        explainSyncFailure,
      )
    } else setErrorText(copy.googleCalendarConnectError)
    onReturnHandled?.()
  }

  const openPanel = useEffectEvent(async () => {
    try {
      const loaded = await loadStatus()
      if (hasReturned) await completeConnection(loaded)
    } catch {
      setErrorText(copy.googleCalendarStatusError)
      if (hasReturned) onReturnHandled?.()
    }
    setStatusLoading(false)
  })
  useEffect(() => void openPanel(), [])

  useEffect(() => {
    if (successText === null) return
    const timer = setTimeout(() => setSuccessText(null), SUCCESS_SHOWN_MS)
    return () => clearTimeout(timer)
  }, [successText])

  async function askForAccess() {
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
      run('connect', askForAccess, error =>
        getUserFacingMessage(error, copy.googleCalendarConnectError),
      ),
    sync: () => run('sync', readCalendar, explainSyncFailure),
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
