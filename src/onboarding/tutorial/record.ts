import {isRecord} from '@/auth/api/errors'
import {textOrNull} from '@/data/replyFields'

export interface OnboardingStep {
  stepKey: string
  /** Empty or missing where the app's own title holds. */
  title: string | null
  order: number | null
  /** The step is done exactly when there is one. */
  completedAt: string | null
}

/** What the service keeps of the tutorial, with its steps in order. */
export interface OnboardingRecord extends Record<string, unknown> {
  steps: OnboardingStep[]
}

/** The app names two steps in its own way; the service has had several names for them. */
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

const placeOf = ({order}: OnboardingStep) => order ?? Number.MAX_SAFE_INTEGER

export function normalizeOnboarding(payload: unknown): OnboardingRecord | null {
  if (!isRecord(payload) || !Array.isArray(payload.steps)) return null
  const steps = payload.steps
    .filter(isRecord)
    .map(toStep)
    .filter(({stepKey}) => stepKey !== '')
    .sort((a, b) => placeOf(a) - placeOf(b) || a.stepKey.localeCompare(b.stepKey))
  return {...payload, steps}
}

/** How the service calls the step that the app means. */
export function findApiStepKey(steps: readonly OnboardingStep[], key: string): string {
  const has = (name: string) => steps.some(({stepKey}) => stepKey === name)
  return has(key) ? key : (ONBOARDING_STEP_ALIASES[key]?.find(has) ?? key)
}
