import {useState} from 'react'
import {lazyComponent} from '@/ui/lazyComponent'
import {useOnboarding} from './OnboardingProvider'

/** Has no `closed` props, because it is only mounted while the tutorial is active. */
const TutorialSteps = lazyComponent(() => import('./tutorial/TutorialSteps'), 'TutorialSteps', {})

interface OnboardingChecklistProps {
  /** Expands the list whenever this changes to a truthy value. */
  expandRequest?: unknown
}

/** Shows the tutorial's steps until all are completed. */
export function OnboardingChecklist({expandRequest}: OnboardingChecklistProps) {
  const {isActive} = useOnboarding()
  const [isExpanded, setExpanded] = useState(true)
  const [lastRequest, setLastRequest] = useState(expandRequest)
  if (lastRequest !== expandRequest) {
    setLastRequest(expandRequest)
    if (expandRequest) setExpanded(true)
  }
  if (!isActive) return null
  return <TutorialSteps isExpanded={isExpanded} onToggle={() => setExpanded(!isExpanded)} />
}
