import {useState} from 'react'
import {lazyComponent} from '@/ui/lazyComponent'
import {useOnboarding} from './OnboardingProvider'

/** It is never closed: while there is a tutorial, its steps are shown. */
const TutorialSteps = lazyComponent(() => import('./tutorial/TutorialSteps'), 'TutorialSteps', {})

interface OnboardingChecklistProps {
  /** Unfolds the list each time it becomes another value. */
  expandRequest?: unknown
}

/** The tutorial's steps, until all of them are done. */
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
