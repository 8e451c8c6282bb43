import {createContext, useContext} from 'react'

export interface AiConsentRequest {
  /** The data that the feature sends: a Russian phrase, which the prompt translates. */
  dataLabel?: string
  /** Which `AiConsentPromptHost` shows the prompt. */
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

const noConsent: AiConsentContextValue = {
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

export const AiConsentContext = createContext<AiConsentContextValue>(noConsent)

/** Without a provider no consent is given, and every request is declined. */
export const useAiConsent = () => useContext(AiConsentContext)
