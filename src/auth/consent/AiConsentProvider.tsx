import {type ReactNode, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {systemClock} from '@/platform/clock'
import {keyValueStore} from '@/platform/keyValue'
import {AppLockedContext} from '@/ui/appLockedContext'
import {lazyComponent} from '@/ui/lazyComponent'
import {TopmostWindowPortal} from '@/ui/TopmostWindowPortal'
import {useAuth} from '../AuthProvider'
import {isUnlockRequired} from '../lock/isUnlockRequired'
import {createAiConsent, readConsent} from './aiConsent'
import {AiConsentPromptHost} from './AiConsentPromptHost'
import {AiConsentContext} from './context'
import {AiConsentPromptContext} from './promptContext'

const VoiceDeclinedToast = lazyComponent(
  () => import('./VoiceDeclinedToast'),
  'VoiceDeclinedToast',
  {},
)

export function AiConsentProvider({children}: {children: ReactNode}) {
  const auth = useAuth()
  const {apiFetch, isAuthenticated, mergeUser, user} = auth
  const [consent] = useState(() => createAiConsent({keyValueStore, clock: systemClock}))
  const state = useSyncExternalStore(consent.subscribe, consent.get, consent.get)
  // A layout effect, so that the account is set before the effects of children request consent.
  useLayoutEffect(
    () => consent.setAccount({apiFetch, isAuthenticated, mergeUser, user}),
    [consent, apiFetch, isAuthenticated, mergeUser, user],
  )

  const consentStatus = readConsent(state, {isAuthenticated, user})
  const {prompt, saveError, voiceDeclinedAt} = state
  const {hasAiConsent, isAiConsentSaving} = consentStatus
  return (
    <AiConsentContext value={{...consentStatus, ...consent.operations}}>
      <AiConsentPromptContext
        value={{prompt, saveError, hasAiConsent, isAiConsentSaving, ...consent.promptOperations}}
      >
        {children}
        {/* The prompt is rendered outside the lock screen's gate, so it needs its own `AppLockedContext`. */}
        <AppLockedContext value={isUnlockRequired(auth)}>
          <AiConsentPromptHost target="root" />
        </AppLockedContext>
      </AiConsentPromptContext>
      {/* Shown only after the prompt has closed. Uses the topmost window, since an open sheet would
          cover the toast. */}
      {voiceDeclinedAt !== null && prompt === null && (
        <TopmostWindowPortal>
          <VoiceDeclinedToast key={voiceDeclinedAt} onHide={consent.hideVoiceDeclined} />
        </TopmostWindowPortal>
      )}
    </AiConsentContext>
  )
}
