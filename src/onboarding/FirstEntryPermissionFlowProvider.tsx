import {
  createContext,
  type ReactNode,
  useContext,
  useLayoutEffect,
  useMemo,
  useState,
  useSyncExternalStore,
} from 'react'
import {StyleSheet, View} from 'react-native'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {keyValueStore} from '@/platform/keyValue'
import {useColors} from '@/ui/theme/ThemeProvider'
import {lazyComponent} from '@/ui/lazyComponent'
import {createFirstEntryStore} from './first-entry/firstEntry'
import type {FirstEntryFlowPhase} from './first-entry/flow'

const FirstEntryOnboardingPager = lazyComponent(
  () => import('./first-entry/FirstEntryOnboardingPager'),
  'FirstEntryOnboardingPager',
)

export interface FirstEntryPermissionFlowContextValue {
  phase: FirstEntryFlowPhase
  /** Other prompts wait while this is true. Also true until it is known whether there are open questions. */
  isFirstEntryPermissionFlowActive: boolean
  completeNotifications: () => Promise<void>
  completeBiometrics: () => Promise<void>
}

const FirstEntryContext = createContext<FirstEntryPermissionFlowContextValue>({
  phase: 'idle',
  isFirstEntryPermissionFlowActive: false,
  completeNotifications: async () => {},
  completeBiometrics: async () => {},
})

/** Covers the app with the first-entry questions until they have been answered. */
export function FirstEntryPermissionFlowProvider({children}: {children: ReactNode}) {
  const {isAuthenticated, isBootstrapping, mergeUser, refreshUser, user, ...lock} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const {pinEnabled, pinPromptDismissed} = lock
  const [firstEntry] = useState(() => createFirstEntryStore(keyValueStore))
  const {phase, flow, resolvedFor} = useSyncExternalStore(
    firstEntry.subscribe,
    firstEntry.get,
    firstEntry.get,
  )
  useLayoutEffect(
    () =>
      firstEntry.setAccount({
        apiFetch,
        isAuthenticated,
        isBootstrapping,
        mergeUser,
        pinEnabled,
        pinPromptDismissed,
        refreshUser,
        user,
      }),
    [
      firstEntry,
      apiFetch,
      isAuthenticated,
      isBootstrapping,
      mergeUser,
      pinEnabled,
      pinPromptDismissed,
      refreshUser,
      user,
    ],
  )

  const userId = isAuthenticated ? user?.id : undefined
  const isResolved = resolvedFor === userId
  const isActive = userId !== undefined && (!isResolved || flow !== null)
  const {operations} = firstEntry
  const {completeNotifications, completeBiometrics} = operations
  const value = useMemo(
    () => ({
      phase,
      isFirstEntryPermissionFlowActive: isActive,
      completeNotifications,
      completeBiometrics,
    }),
    [phase, isActive, completeNotifications, completeBiometrics],
  )
  const colors = useColors()
  return (
    <FirstEntryContext value={value}>
      {children}
      {flow && isResolved && (
        <View style={[StyleSheet.absoluteFill, {backgroundColor: colors.background}]}>
          <FirstEntryOnboardingPager
            flow={flow}
            onSaveFirstEntryStep={operations.saveFirstEntryStep}
            onCompleteAi={operations.completeAi}
            onCompleteNotifications={completeNotifications}
            onCompleteBiometrics={completeBiometrics}
            onCompletePin={operations.completePin}
            onComplete={operations.completeFirstEntryFlow}
          />
        </View>
      )}
    </FirstEntryContext>
  )
}

export const useFirstEntryPermissionFlow = () => useContext(FirstEntryContext)
