import {getHttpStatus, UserFacingError} from '@/auth/api/errors'
import type {AuthContextValue} from '@/auth/types'
import {systemCopy} from '@/i18n/systemCopy'
import {analytics} from '@/platform/analytics/analytics'
import {systemClock} from '@/platform/clock'
import {createRetryScheduler} from '@/platform/createRetryScheduler'
import {createStore} from '@/platform/createStore'
import type {KeyValueStore} from '@/platform/types'
import {type TutorialAction, TUTORIAL_STEPS_BY_ACTION} from './tutorialActions'
import {
  findApiStepKey,
  isAiStep,
  isStepDone,
  normalizeOnboarding,
  ONBOARDING_STEP_ALIASES,
  type OnboardingRecord,
} from './record'

type TutorialAccount = Pick<
  AuthContextValue,
  'apiFetch' | 'isAuthenticated' | 'isBootstrapping' | 'mergeUser' | 'user'
> & {hasAiConsent: boolean}

interface TutorialState {
  onboarding: OnboardingRecord | null
  /** The step whose control is pointed at. */
  guide: string | null
  /** Whether the user has declined the tutorial on this device; null until that has been read. */
  isDeclined: boolean | null
}

export const initialOnboardingSuppressedKey = (userId: string) =>
  `tandeo.mobile.onboarding.initial_suppressed.v1.${userId}`

/** What the screens see of the tutorial. Without consent there are no steps that need AI. */
export function readTutorial(
  {onboarding, guide, isDeclined}: TutorialState,
  account: Pick<TutorialAccount, 'hasAiConsent' | 'isAuthenticated' | 'isBootstrapping'> & {
    userId: string | undefined
  },
) {
  const {hasAiConsent, isAuthenticated, isBootstrapping, userId} = account
  const steps = onboarding?.steps.filter(step => hasAiConsent || !isAiStep(step.stepKey)) ?? []
  const activeSteps = steps.filter(step => !isStepDone(step))
  const total = steps.length
  const completed = total - activeSteps.length
  const isHydrated = !isAuthenticated || (Boolean(userId) && !isBootstrapping)
  const isActive = isAuthenticated && isHydrated && isDeclined === false && activeSteps.length > 0
  return {
    onboarding,
    steps,
    activeSteps,
    resolvedCount: completed,
    progress: {
      completed,
      percent: total === 0 ? 0 : Math.round((completed / total) * 100),
      total,
    },
    activeGuide: isActive ? guide : null,
    isHydrated,
    isActive,
    shouldSuppressPrompts: isAuthenticated && (!isHydrated || isActive),
  }
}

export function createTutorial(keyValueStore: KeyValueStore, clock = systemClock) {
  const state = createStore<TutorialState>({onboarding: null, guide: null, isDeclined: null})
  let account: TutorialAccount | null = null
  /** The service has sent this user's steps by themselves, so a user without any doesn't wipe them. */
  let hasOwnRecord = false
  const completing = new Set<string>()

  const userId = () => account?.user?.id

  async function request(path: string, method: 'GET' | 'PATCH' | 'POST') {
    if (!account) throw new Error('Nobody is signed in')
    const owner = userId()
    const reply = await account.apiFetch(path, {method})
    return {reply, record: normalizeOnboarding(reply), isWanted: () => userId() === owner}
  }

  function applyOnboardingReply({reply, record, isWanted}: Awaited<ReturnType<typeof request>>) {
    if (!isWanted()) return
    if (record) hasOwnRecord = true
    state.change({onboarding: record})
    // The next start knows it at once, and a reload of the user that is under way asks again.
    if (record) account?.mergeUser({onboarding: reply})
  }

  async function loadDeclined(owner: string) {
    const stored = await keyValueStore
      .getItem(initialOnboardingSuppressedKey(owner))
      .catch(() => null)
    // An answer given while the store was still reading is the newer one.
    if (userId() === owner && state.get().isDeclined === null)
      state.change({isDeclined: stored === 'true'})
  }

  async function setDeclined(isDeclined: boolean) {
    const owner = userId()
    if (!owner) return
    state.change({isDeclined})
    const key = initialOnboardingSuppressedKey(owner)
    // Holds for this run even if the device can't keep it.
    await (isDeclined ? keyValueStore.setItem(key, 'true') : keyValueStore.removeItem(key)).catch(
      () => {},
    )
  }

  async function tickStep(key: string): Promise<void> {
    const steps = (state.get().onboarding?.steps ?? []).filter(
      step => account?.hasAiConsent || !isAiStep(step.stepKey),
    )
    const apiKey = findApiStepKey(steps, key)
    const step = steps.find(({stepKey}) => stepKey === apiKey)
    if (!step || isStepDone(step) || completing.has(apiKey)) return
    completing.add(apiKey)
    try {
      applyOnboardingReply(
        await request(`/onboarding/steps/${encodeURIComponent(apiKey)}`, 'PATCH'),
      )
      analytics.capture('onboarding step completed', {step: apiKey})
      const {guide} = state.get()
      if (guide && ONBOARDING_STEP_ALIASES[guide]?.includes(apiKey)) state.change({guide: null})
    } catch (error) {
      console.warn('Failed to complete onboarding step', apiKey, error)
      throw error
    } finally {
      completing.delete(apiKey)
    }
  }

  /** Steps whose work was done while the service could not be told. */
  const pendingStepKeys = new Set<string>()
  const retries = createRetryScheduler(
    () => pendingStepKeys.forEach(key => void completeStepWithRetry(key)),
    clock,
  )

  async function completeStepWithRetry(key: string) {
    const owner = userId()
    try {
      await tickStep(key)
      pendingStepKeys.delete(key)
      if (pendingStepKeys.size === 0) retries.reset()
    } catch (error) {
      if (userId() !== owner) return
      const status = getHttpStatus(error)
      if (status !== undefined && status < 500) return void pendingStepKeys.delete(key)
      pendingStepKeys.add(key)
      retries.scheduleRetry()
    }
  }

  const operations = {
    /** Fails when the service could not be told. */
    tickStep,

    completeStep: (key: string): Promise<void> => tickStep(key).catch(() => {}),

    /** Ticks the step that asks for what was just done, if need be once there is a connection. */
    completeTutorialAction: (deed: TutorialAction): void =>
      TUTORIAL_STEPS_BY_ACTION[deed].forEach(key => void completeStepWithRetry(key)),

    refreshOnboarding: async (): Promise<void> => {
      applyOnboardingReply(await request('/onboarding', 'GET'))
    },

    restartOnboarding: async (): Promise<void> => {
      const answer = await request('/onboarding/restart', 'POST')
      if (!answer.record?.steps.length) {
        console.warn('Restart onboarding returned an invalid payload', answer.reply)
        throw new UserFacingError(systemCopy.onboardingStepsMissing)
      }
      if (!answer.isWanted()) return
      state.change({guide: null})
      await setDeclined(false)
      applyOnboardingReply(answer)
      analytics.capture('onboarding restarted')
    },

    startGuide: (key: string): void => {
      if (!account?.hasAiConsent && isAiStep(key)) return
      state.change({guide: key})
      analytics.capture('onboarding guide started', {step: key})
    },

    consumeGuide: (key: string): void => {
      if (state.get().guide === key) state.change({guide: null})
    },

    suppressInitialOnboarding: () => setDeclined(true),
    resumeInitialOnboarding: () => setDeclined(false),
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    operations,

    /** Who is signed in, and what the service last said about them. */
    setAccount(next: TutorialAccount): void {
      const isOther = account === null || next.user?.id !== userId()
      account = next
      const record = normalizeOnboarding(next.user?.onboarding)
      const {onboarding} = state.get()
      // A reload that brings the same steps leaves the guide where it is.
      if (!isOther && JSON.stringify(record) === JSON.stringify(onboarding)) return
      if (isOther) hasOwnRecord = false
      completing.clear()
      if (isOther) {
        pendingStepKeys.clear()
        retries.stop()
      }
      state.change({
        guide: null,
        ...((record || !hasOwnRecord) && {onboarding: record}),
        ...(isOther && {isDeclined: next.user ? null : false}),
      })
      if (isOther && next.user) void loadDeclined(next.user.id)
    },
  }
}
