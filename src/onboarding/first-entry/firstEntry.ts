import type {AuthContextValue, FirstEntryOnboardingState} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'
import {
  type FirstEntryFlow,
  type FirstEntryFlowPhase,
  parseFirstEntryFlow,
  isFirstEntryOnboardingState,
  isStoredFlow,
  isTrainingChosen,
  getFirstEntryStorageKey,
} from './flow'

export type FirstEntryAccount = Pick<
  AuthContextValue,
  | 'apiFetch'
  | 'isAuthenticated'
  | 'isBootstrapping'
  | 'mergeUser'
  | 'pinEnabled'
  | 'pinPromptDismissed'
  | 'refreshUser'
  | 'user'
>

interface FirstEntryState {
  phase: FirstEntryFlowPhase
  flow: FirstEntryFlow | null
  /** ID of the user whose flow has been loaded; null before that. */
  resolvedFor: string | null
}

/** Sends a step's result to the service. */
export type SaveFirstEntryStep = (
  step: 'notifications' | 'biometrics' | 'pin' | 'training',
  status: 'enabled' | 'skipped' | 'denied' | 'unavailable' | 'show' | 'self_guided',
) => Promise<FirstEntryOnboardingState>

const signedOutState: FirstEntryState = {phase: 'idle', flow: null, resolvedFor: null}

/** Manages a user's first-entry questions on this device and persists the current step. */
export function createFirstEntryStore(keyValueStore: KeyValueStore) {
  const state = createStore<FirstEntryState>(signedOutState)
  let account: FirstEntryAccount | null = null
  /** Incremented to invalidate a pending `resolve`. */
  let resolveCount = 0

  const getUserId = () => (account?.isAuthenticated && account.user?.id) || null

  async function persist(userId: string, flow: FirstEntryFlow | null): Promise<void> {
    // If saving fails, the next start uses the service's state.
    const key = getFirstEntryStorageKey(userId)
    await (
      flow ? keyValueStore.setItem(key, JSON.stringify(flow)) : keyValueStore.removeItem(key)
    ).catch(() => {})
  }

  async function readFlow(userId: string): Promise<FirstEntryFlow | null> {
    const stored = await readStored(keyValueStore, getFirstEntryStorageKey(userId))
    return isStoredFlow(stored) ? stored : null
  }

  /** Determines the flow: the service's if it has open steps, else the one stored on the device. */
  async function resolve(userId: string, facts: FirstEntryAccount): Promise<void> {
    const resolveId = ++resolveCount
    const stored = await readFlow(userId)
    if (resolveId !== resolveCount) return
    const {aiProcessingEnabled, firstEntryOnboarding} = facts.user!
    const pinStatus = firstEntryOnboarding?.device?.pin
    const pinCompleted =
      facts.pinEnabled ||
      facts.pinPromptDismissed ||
      stored?.pinCompleted === true ||
      (typeof pinStatus === 'string' && pinStatus !== 'pending')
    const serverFlow = parseFirstEntryFlow(aiProcessingEnabled, firstEntryOnboarding, pinCompleted)
    if (serverFlow) void persist(userId, serverFlow)
    const storedFlow = stored && updatePinStep(stored, pinCompleted)
    const isCompleted = storedFlow?.phase === 'training' && isTrainingChosen(firstEntryOnboarding)
    const flow = serverFlow ?? (isCompleted ? null : storedFlow)
    state.set({phase: flow?.phase ?? 'idle', flow, resolvedFor: userId})
  }

  async function commit(changes: Partial<FirstEntryFlow>): Promise<void> {
    const userId = getUserId()
    const {flow} = state.get()
    if (!userId || !flow) return
    const next = {...flow, ...changes}
    await persist(userId, next)
    if (getUserId() === userId) state.set({phase: next.phase, flow: next, resolvedFor: userId})
  }

  async function complete(): Promise<void> {
    const userId = getUserId()
    if (!userId) return
    await persist(userId, null)
    if (getUserId() === userId) state.set({phase: 'complete', flow: null, resolvedFor: userId})
  }

  /** The training choice applies to the whole account, so skip it when another device has made it. */
  const reachTraining = (changes: Partial<FirstEntryFlow>) =>
    isTrainingChosen(account?.user?.firstEntryOnboarding)
      ? complete()
      : commit({...changes, phase: 'training'})

  return {
    get: state.get,
    subscribe: state.subscribe,

    /** Reloads the flow for another user, or when the account changes before the flow has been loaded. */
    setAccount: (next: FirstEntryAccount): void => {
      account = next
      const userId = getUserId()
      if (userId !== null && state.get().resolvedFor === userId) return
      resolveCount += 1
      if (state.get().resolvedFor !== null) state.set(signedOutState)
      if (userId !== null && !next.isBootstrapping) void resolve(userId, next)
    },

    operations: {
      saveFirstEntryStep: (async (step, status) => {
        if (!account) throw new Error('Nobody is signed in')
        const {apiFetch, mergeUser, refreshUser} = account
        const userId = getUserId()
        const reply = await apiFetch('/onboarding/first-entry', {
          method: 'PATCH',
          body: JSON.stringify({version: 1, step, status}),
        })
        if (!isFirstEntryOnboardingState(reply)) {
          throw new Error('First-entry onboarding response is invalid.')
        }
        if (getUserId() === userId) {
          // Updates the stored user, so that the question isn't repeated after an offline restart.
          mergeUser({firstEntryOnboarding: reply})
          refreshUser().catch(() => {})
        }
        return reply
      }) satisfies SaveFirstEntryStep as SaveFirstEntryStep,

      completeAi: () => commit({phase: 'notifications'}),
      completeNotifications: () => commit({notificationsCompleted: true, phase: 'biometrics'}),
      completeBiometrics: () =>
        state.get().flow?.pinCompleted
          ? reachTraining({biometricsCompleted: true})
          : commit({biometricsCompleted: true, phase: 'pin'}),
      completePin: () => reachTraining({pinCompleted: true}),
      completeFirstEntryFlow: complete,
    },
  }
}

const updatePinStep = (flow: FirstEntryFlow, pinCompleted: boolean): FirstEntryFlow => ({
  ...flow,
  pinCompleted,
  phase: flow.phase === 'training' && !pinCompleted ? 'pin' : flow.phase,
})
