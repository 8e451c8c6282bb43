import type {Task} from '@/data/types'

/** A step of the tutorial: it has a place of its own and stays out of the task lists. */
export const isOnboardingTask = ({onboardingStepKey}: Pick<Task, 'onboardingStepKey'>): boolean =>
  typeof onboardingStepKey === 'string' && onboardingStepKey.trim() !== ''
