import type {AuthContextValue, FirstEntryOnboardingState} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import {readStored} from '@/platform/readStored'
import type {KeyValueStore} from '@/platform/types'
import {
  type FirstEntryFlow,
  type FirstEntryFlowPhase,
  flowFromServer,
  isFirstEntryOnboardingState,
  isStoredFlow,
  isTrainingChosen,
  storageKey,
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
  /** For whom it is settled whether there is something to ask. */
  resolvedFor: string | null
}

/** The choices that the service is told of, each with its answers. */
export type SaveFirstEntryStep = (
  step: 'notifications' | 'biometrics' | 'pin' | 'training',
  status: 'enabled' | 'skipped' | 'denied' | 'unavailable' | 'show' | 'self_guided',
) => Promise<FirstEntryOnboardingState>

const nobody: FirstEntryState = {phase: 'idle', flow: null, resolvedFor: null}

/** Walks a signed-in user through the first questions on this device, and remembers how far they came. */
export function createFirstEntry(keyValueStore: KeyValueStore) {
  const state = createStore<FirstEntryState>(nobody)
  let account: FirstEntryAccount | null = null
  /** Counts what an earlier reading of the device was about. */
  let readings = 0

  const userId = () => (account?.isAuthenticated && account.user?.id) || null

  async function persist(owner: string, flow: FirstEntryFlow | null): Promise<void> {
    // Without it the next start goes by what the service knows.
    const key = storageKey(owner)
    await (
      flow ? keyValueStore.setItem(key, JSON.stringify(flow)) : keyValueStore.removeItem(key)
    ).catch(() => {})
  }

  async function readFlow(owner: string): Promise<FirstEntryFlow | null> {
    const stored = await readStored(keyValueStore, storageKey(owner))
    return isStoredFlow(stored) ? stored : null
  }

  /** The service wins while it has something to ask; what the device remembers fills in for it. */
  async function resolve(owner: string, facts: FirstEntryAccount): Promise<void> {
    const reading = ++readings
    const stored = await readFlow(owner)
    if (reading !== readings) return
    const {aiProcessingEnabled, firstEntryOnboarding} = facts.user!
    const pinStatus = firstEntryOnboarding?.device?.pin
    const pinCompleted =
      facts.pinEnabled ||
      facts.pinPromptDismissed ||
      stored?.pinCompleted === true ||
      (typeof pinStatus === 'string' && pinStatus !== 'pending')
    const server = flowFromServer(aiProcessingEnabled, firstEntryOnboarding, pinCompleted)
    if (server) void persist(owner, server)
    const remembered = stored && withPin(stored, pinCompleted)
    const isOver = remembered?.phase === 'training' && isTrainingChosen(firstEntryOnboarding)
    const flow = server ?? (isOver ? null : remembered)
    state.set({phase: flow?.phase ?? 'idle', flow, resolvedFor: owner})
  }

  async function commit(changes: Partial<FirstEntryFlow>): Promise<void> {
    const owner = userId()
    const {flow} = state.get()
    if (!owner || !flow) return
    const next = {...flow, ...changes}
    await persist(owner, next)
    if (userId() === owner) state.set({phase: next.phase, flow: next, resolvedFor: owner})
  }

  async function complete(): Promise<void> {
    const owner = userId()
    if (!owner) return
    await persist(owner, null)
    if (userId() === owner) state.set({phase: 'complete', flow: null, resolvedFor: owner})
  }

  /** The last question is the account's, so whoever answered it on another device is done here. */
  const reachTraining = (changes: Partial<FirstEntryFlow>) =>
    isTrainingChosen(account?.user?.firstEntryOnboarding)
      ? complete()
      : commit({...changes, phase: 'training'})

  return {
    get: state.get,
    subscribe: state.subscribe,

    /** A reading that is overtaken begins again with what holds now. */
    setAccount: (next: FirstEntryAccount): void => {
      account = next
      const owner = userId()
      if (owner !== null && state.get().resolvedFor === owner) return
      readings += 1
      if (state.get().resolvedFor !== null) state.set(nobody)
      if (owner !== null && !next.isBootstrapping) void resolve(owner, next)
    },

    operations: {
      saveFirstEntryStep: (async (step, status) => {
        if (!account) throw new Error('Nobody is signed in')
        const {apiFetch, mergeUser, refreshUser} = account
        const owner = userId()
        const reply = await apiFetch('/onboarding/first-entry', {
          method: 'PATCH',
          body: JSON.stringify({version: 1, step, status}),
        })
        if (!isFirstEntryOnboardingState(reply)) {
          throw new Error('First-entry onboarding response is invalid.')
        }
        if (userId() === owner) {
          // Whoever closes the app now is not asked again, even if the next start has no connection.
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

const withPin = (flow: FirstEntryFlow, pinCompleted: boolean): FirstEntryFlow => ({
  ...flow,
  pinCompleted,
  phase: flow.phase === 'training' && !pinCompleted ? 'pin' : flow.phase,
})
