import {UserFacingError} from '@/auth/api/errors'
import type {AuthContextValue} from '@/auth/types'
import {systemCopy} from '@/i18n/systemCopy'
import {analytics} from '@/platform/analytics/analytics'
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
  /** Key of the step whose control is highlighted; null when there is none. */
  guide: string | null
  /** Whether the user has declined the tutorial on this device; null until this has been loaded. */
  isDeclined: boolean | null
}

export const initialOnboardingSuppressedKey = (userId: string) =>
  `tandeo.mobile.onboarding.initial_suppressed.v1.${userId}`

/** Returns the tutorial's state for the screens. Without AI consent, steps that need AI are left out. */
export function getTutorialState(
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

export function createTutorialStore(keyValueStore: KeyValueStore) {
  const state = createStore<TutorialState>({onboarding: null, guide: null, isDeclined: null})
  let account: TutorialAccount | null = null
  /**
   * Set when the service has sent this user's tutorial directly. A user record without a tutorial then
   * doesn't delete it.
   */
  let hasLoadedRecord = false
  const completing = new Set<string>()

  const getUserId = () => account?.user?.id

  async function request(path: string, method: 'GET' | 'PATCH' | 'POST') {
    if (!account) throw new Error('Nobody is signed in')
    const userId = getUserId()
    const reply = await account.apiFetch(path, {method})
    return {reply, record: normalizeOnboarding(reply), isCurrentUser: () => getUserId() === userId}
  }

  function applyOnboardingReply({
    reply,
    record,
    isCurrentUser,
  }: Awaited<ReturnType<typeof request>>) {
    if (!isCurrentUser()) return
    if (record) hasLoadedRecord = true
    state.change({onboarding: record})
    // Updates the stored user for the next start. It also makes a reload of the user in flight start again,
    // as its response would be stale.
    if (record) account?.mergeUser({onboarding: reply})
  }

  async function loadDeclined(userId: string) {
    const stored = await keyValueStore
      .getItem(initialOnboardingSuppressedKey(userId))
      .catch(() => null)
    // Ignore the stored value if the user has decided meanwhile.
    if (getUserId() === userId && state.get().isDeclined === null)
      state.change({isDeclined: stored === 'true'})
  }

  async function setDeclined(isDeclined: boolean) {
    const userId = getUserId()
    if (!userId) return
    state.change({isDeclined})
    const key = initialOnboardingSuppressedKey(userId)
    // If saving fails, the choice lasts until the app ends.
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

  const operations = {
    /** Completes a step; rejects when the request fails. */
    tickStep,

    completeStep: (key: string): Promise<void> => tickStep(key).catch(() => {}),

    /** Completes the steps that match the user's action. */
    completeTutorialAction: (action: TutorialAction): void =>
      TUTORIAL_STEPS_BY_ACTION[action].forEach(key => void operations.completeStep(key)),

    refreshOnboarding: async (): Promise<void> => {
      applyOnboardingReply(await request('/onboarding', 'GET'))
    },

    restartOnboarding: async (): Promise<void> => {
      const response = await request('/onboarding/restart', 'POST')
      if (!response.record?.steps.length) {
        console.warn('Restart onboarding returned an invalid payload', response.reply)
        throw new UserFacingError(systemCopy.onboardingStepsMissing)
      }
      if (!response.isCurrentUser()) return
      state.change({guide: null})
      await setDeclined(false)
      applyOnboardingReply(response)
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

    /** Updates the signed-in user and the tutorial in the user record. */
    setAccount(next: TutorialAccount): void {
      const isOtherUser = account === null || next.user?.id !== getUserId()
      account = next
      const record = normalizeOnboarding(next.user?.onboarding)
      const {onboarding} = state.get()
      // If a reload returns the same steps, the guide continues.
      if (!isOtherUser && JSON.stringify(record) === JSON.stringify(onboarding)) return
      if (isOtherUser) hasLoadedRecord = false
      completing.clear()
      state.change({
        guide: null,
        ...((record || !hasLoadedRecord) && {onboarding: record}),
        ...(isOtherUser && {isDeclined: next.user ? null : false}),
      })
      if (isOtherUser && next.user) void loadDeclined(next.user.id)
    },
  }
}
