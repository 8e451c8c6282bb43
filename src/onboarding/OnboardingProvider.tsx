/*
 * Connects the tutorial store to React: the account facts from the auth and consent contexts go in
 * through `setAccount`, and the resulting state comes back through `useSyncExternalStore`. The
 * context value combines that state with the store's operations. `completeTutorialAction` also
 * gets a context of its own, so a component that only reports an action need not read the tutorial
 * state.
 */
import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {keyValueStore} from '@/platform/keyValue'
import {createTutorialStore, getTutorialState} from './tutorial/tutorial'
import {CompleteTutorialActionContext} from './useCompleteTutorialAction'

export type OnboardingContextValue = ReturnType<typeof getTutorialState> &
  ReturnType<typeof createTutorialStore>['operations']

const OnboardingContext = createContext<OnboardingContextValue | null>(null)

/** Provides the signed-in user's tutorial. Other prompts wait while `shouldSuppressPrompts` is true. */
export function OnboardingProvider({children}: {children: ReactNode}) {
  const {isAuthenticated, isBootstrapping, mergeUser, user} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const {hasAiConsent} = useAiConsent()
  // The initializer keeps one store across rerenders. A new store would lose its state and
  // subscriptions.
  const [tutorial] = useState(() => createTutorialStore(keyValueStore))
  const state = useSyncExternalStore(tutorial.subscribe, tutorial.get, tutorial.get)
  useLayoutEffect(
    () =>
      tutorial.setAccount({
        apiFetch,
        hasAiConsent,
        isAuthenticated,
        isBootstrapping,
        mergeUser,
        user,
      }),
    [tutorial, apiFetch, hasAiConsent, isAuthenticated, isBootstrapping, mergeUser, user],
  )
  const userId = user?.id
  // The facts are passed here too, so the value fits the current render even before the layout
  // effect has handed them to the store.
  const value = useMemo(
    () => ({
      ...getTutorialState(state, {hasAiConsent, isAuthenticated, isBootstrapping, userId}),
      ...tutorial.operations,
    }),
    [tutorial, state, hasAiConsent, isAuthenticated, isBootstrapping, userId],
  )
  return (
    <CompleteTutorialActionContext value={tutorial.operations.completeTutorialAction}>
      <OnboardingContext value={value}>{children}</OnboardingContext>
    </CompleteTutorialActionContext>
  )
}

export function useOnboarding(): OnboardingContextValue {
  const value = useContext(OnboardingContext)
  if (!value) throw new Error('useOnboarding must be used within OnboardingProvider')
  return value
}
