/*
 * Passes the open prompt, its save error and the operations that answer it to the components
 * showing it.
 */
import {createContext} from 'react'
import type {AiConsent, ConsentState} from './aiConsent'

/** For the hosts of the consent prompt. */
export type AiConsentPromptContextValue = AiConsent['promptOperations'] &
  Pick<ConsentState, 'prompt' | 'saveError'> & {
    hasAiConsent: boolean
    isAiConsentSaving: boolean
  }

/**
 * Null means there is no provider; `AiConsentContext` has a declining default instead.
 */
export const AiConsentPromptContext = createContext<AiConsentPromptContextValue | null>(null)
