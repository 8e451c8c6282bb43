import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import {useDataSelector} from '@/data/context'
import {systemCopy} from '@/i18n/systemCopy'
import {useKeepAwake} from '@/platform/keepAwake'
import {type CallPreparation, normalizeCallPreparation} from './callPreparation'

type PreparationState =
  | {status: 'loading'}
  | {status: 'ready'; preparation: CallPreparation}
  | {status: 'error'; message: string}

/**
 * Loads the briefing each time the sheet opens. Responses that arrive after it was closed are
 * ignored.
 */
export function useCallPreparation(visible: boolean, eventId: string) {
  const {apiFetch} = useAuth()
  const {requestAiConsent} = useAiConsent()
  const getCurrentId = useDataSelector(data => data.getCurrentId)
  const [state, setState] = useState<PreparationState>({status: 'loading'})
  const [isExpanded, setExpanded] = useState(false)
  const latest = useRef(0)

  async function load() {
    const number = ++latest.current
    const show = (next: PreparationState) => {
      if (number === latest.current) setState(next)
    }
    const copy = systemCopy.eventPrep
    setState({status: 'loading'})
    setExpanded(false)
    try {
      if (!(await requestAiConsent(TEXT_CONSENT_REQUEST))) {
        show({status: 'error', message: copy.consentRequired})
        return
      }
      // A call created just now may have received the service's ID since.
      const path = `/calendar/events/${encodeURIComponent(getCurrentId(eventId))}/prepare`
      const reply = await apiFetch(path, {method: 'POST'})
      show({status: 'ready', preparation: normalizeCallPreparation(reply)})
    } catch (error) {
      show({status: 'error', message: getUserFacingMessage(error, copy.failed)})
    }
  }

  const begin = useEffectEvent(() => void load())
  useEffect(() => {
    if (!visible) return
    begin()
    return () => void (latest.current += 1)
  }, [visible, eventId])

  useKeepAwake('tandeo-call-preparation', visible && state.status === 'loading')
  return {state, isExpanded, setExpanded, retry: () => void load()}
}
