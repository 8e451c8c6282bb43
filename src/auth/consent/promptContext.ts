import {createContext} from 'react'
import type {AiConsent, ConsentState} from './aiConsent'

/** What the places that can show the prompt are given. */
export type AiConsentPromptContextValue = AiConsent['promptOperations'] &
  Pick<ConsentState, 'prompt' | 'saveError'> & {
    hasAiConsent: boolean
    isAiConsentSaving: boolean
  }

export const AiConsentPromptContext = createContext<AiConsentPromptContextValue | null>(null)
