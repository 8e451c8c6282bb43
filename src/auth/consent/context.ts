import {createContext, useContext} from 'react'

export interface AiConsentRequest {
  /** The data concerned, a Russian phrase that the prompt words for every language. */
  dataLabel?: string
  /** Which of the app's prompt hosts shows the question. */
  promptTarget?: 'root' | 'settings'
  kind?: 'voice'
  voiceMode?: 'realtime' | 'callRecording'
}

export interface AiConsentContextValue {
  hasAiConsent: boolean
  isAwaitingAiConsent: boolean
  hasVoiceConsent: boolean
  isAiConsentSaving: boolean
  markAiConsentMissing: () => void
  requestAiConsent: (request?: AiConsentRequest) => Promise<boolean>
  requestVoiceConsent: (request?: AiConsentRequest) => Promise<boolean>
  chooseOnboardingAiConsent: (enabled: boolean) => Promise<void>
  revokeAiConsent: () => Promise<void>
}

const inert: AiConsentContextValue = {
  hasAiConsent: false,
  isAwaitingAiConsent: false,
  hasVoiceConsent: false,
  isAiConsentSaving: false,
  markAiConsentMissing: () => {},
  requestAiConsent: async () => false,
  requestVoiceConsent: async () => false,
  chooseOnboardingAiConsent: async () => {},
  revokeAiConsent: async () => {},
}

export const AiConsentContext = createContext<AiConsentContextValue>(inert)

/** Outside a provider no consent is given and every request is answered with no. */
export const useAiConsent = () => useContext(AiConsentContext)
