import type {Task} from '@/data/types'

/** Returns whether a task is a tutorial step, which is shown in the tutorial and not in task lists. */
export const isOnboardingTask = ({onboardingStepKey}: Pick<Task, 'onboardingStepKey'>): boolean =>
  typeof onboardingStepKey === 'string' && onboardingStepKey.trim() !== ''
