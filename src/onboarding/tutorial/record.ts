import {isRecord} from '@/auth/api/errors'
import {textOrNull} from '@/data/replyFields'

export interface OnboardingStep {
  stepKey: string
  /** Empty or null when the app's own title is used. */
  title: string | null
  order: number | null
  /** Null until the step is completed. */
  completedAt: string | null
}

/** The tutorial as the service stores it, with sorted steps. */
export interface OnboardingRecord extends Record<string, unknown> {
  steps: OnboardingStep[]
}

/** The service's names, current and former, of two steps that the app calls differently. */
export const ONBOARDING_STEP_ALIASES: Partial<Record<string, readonly string[]>> = {
  project: ['ai_project', 'project'],
  smartCapture: ['smart_capture', 'smartCapture'],
}

const AI_STEP = /ai_|ai-|smart_?capture/i

export const isAiStep = (key: string) => AI_STEP.test(key)

export const isStepDone = ({completedAt}: Pick<OnboardingStep, 'completedAt'>) =>
  Boolean(completedAt)

const toStep = (value: Record<string, unknown>): OnboardingStep => ({
  stepKey: (textOrNull(value.key) ?? textOrNull(value.stepKey) ?? '').trim(),
  title: textOrNull(value.title),
  order: typeof value.order === 'number' ? value.order : null,
  completedAt: textOrNull(value.completedAt),
})

const orderOf = ({order}: OnboardingStep) => order ?? Number.MAX_SAFE_INTEGER

export function normalizeOnboarding(payload: unknown): OnboardingRecord | null {
  if (!isRecord(payload) || !Array.isArray(payload.steps)) return null
  const steps = payload.steps
    .filter(isRecord)
    .map(toStep)
    .filter(({stepKey}) => stepKey !== '')
    .sort((a, b) => orderOf(a) - orderOf(b) || a.stepKey.localeCompare(b.stepKey))
  return {...payload, steps}
}

/** Returns the service's key of a step, given the app's key. */
export function findApiStepKey(steps: readonly OnboardingStep[], key: string): string {
  const has = (name: string) => steps.some(({stepKey}) => stepKey === name)
  return has(key) ? key : (ONBOARDING_STEP_ALIASES[key]?.find(has) ?? key)
}
