import type {ReactNode} from 'react'

export interface OnboardingCoachmarkProps {
  children: ReactNode
  label: string
  placement: 'above' | 'below'
  testID?: string
  visible: boolean
}

/** No guide runs yet, so there is nothing to point at. */
export const OnboardingCoachmark = ({children}: OnboardingCoachmarkProps) => children
