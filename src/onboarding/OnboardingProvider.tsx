import {createContext, type ReactNode, useContext} from 'react'

export type OnboardingGuide = 'smartCapture' | 'project'

export interface OnboardingContextValue {
  activeGuide: OnboardingGuide | null
  completeStep: (key: string) => void
  consumeGuide: (key: OnboardingGuide) => void
  /** Other prompts wait while this holds. */
  shouldSuppressPrompts: boolean
}

/** The tutorial isn't there yet: no guide runs and nothing holds other prompts back. */
const idle: OnboardingContextValue = {
  activeGuide: null,
  completeStep: () => {},
  consumeGuide: () => {},
  shouldSuppressPrompts: false,
}

const OnboardingContext = createContext<OnboardingContextValue | null>(null)

export const OnboardingProvider = ({children}: {children: ReactNode}) => (
  <OnboardingContext value={idle}>{children}</OnboardingContext>
)

export function useOnboarding(): OnboardingContextValue {
  const value = useContext(OnboardingContext)
  if (!value) throw new Error('useOnboarding must be used within OnboardingProvider')
  return value
}
