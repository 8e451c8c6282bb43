interface OnboardingChecklistProps {
  /** Unfolds the list each time it becomes another value. */
  expandRequest?: unknown
}

/** The tutorial isn't there yet, so there are no steps to show. */
export const OnboardingChecklist = (_props: OnboardingChecklistProps) => null
