/*
 * Decides from the path and the auth state whether the app is covered, and draws the lock screens
 * as siblings after it. While the app is covered, alerts are paused and the context tells the
 * components inside that they are locked. The screens themselves come from
 * `getVisibleLockScreens`, and their buttons call the auth actions, whose state changes render the
 * gate again.
 */
import {usePathname} from 'expo-router'
import {type ReactNode, useLayoutEffect} from 'react'
import {StyleSheet, View} from 'react-native'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {BiometricLockScreen} from '@/auth/lock/BiometricLockScreen'
import {biometricName} from '@/auth/lock/biometricName'
import {isUnlockRequired} from '@/auth/lock/isUnlockRequired'
import {PinGate} from '@/auth/pin/PinGate'
import {isPublicRoute} from '@/auth/postAuthRedirect'
import {useFirstEntryPermissionFlow} from '@/onboarding/FirstEntryPermissionFlowProvider'
import {useOnboarding} from '@/onboarding/OnboardingProvider'
import {pauseAlerts, resumeAlerts} from '@/platform/alertQueue'
import {useSettingsSheet} from '@/settings/SettingsSheetProvider'
import {AppLockedContext} from '@/ui/appLockedContext'
import {TandeoLoader} from '@/ui/loaders/TandeoLoader'
import {lazyComponent} from '@/ui/lazyComponent'
import {getVisibleLockScreens} from './visibleLockScreens'

const BiometricSetupSheet = lazyComponent(
  () => import('@/auth/lock/BiometricSetupSheet'),
  'BiometricSetupSheet',
)

/** Shows the lock screens above the app, which stays mounted and keeps its state. */
export function BiometricGate({children}: {children: ReactNode}) {
  const isPublic = isPublicRoute(usePathname())
  const {isAuthenticated, ...lock} = useAuth()
  // A public page is never covered, even while the session still requires an unlock.
  const isCovered = !isPublic && isUnlockRequired(lock)
  // In a layout effect, to run before effects of the app that may show alerts.
  useLayoutEffect(() => {
    // Alerts raised under the cover are held. Once it is gone, they are shown to a user who is
    // still signed in and dropped after a sign-out.
    if (isCovered) pauseAlerts()
    else resumeAlerts({areWanted: isAuthenticated})
  }, [isCovered, isAuthenticated])
  // The children keep the same position in the tree whether or not a lock is shown. Putting them
  // behind a condition or into a different wrapper would remount them and lose their state.
  return (
    <>
      <AppLockedContext value={isCovered}>{children}</AppLockedContext>
      {isPublic ? null : <LockLayers />}
    </>
  )
}

/**
 * A separate component, so that its hooks run only on paths that aren't public. Its elements go
 * from bottom to top, in the order of the flags from `getVisibleLockScreens`.
 */
function LockLayers() {
  const auth = useAuth()
  const {shouldSuppressPrompts} = useOnboarding()
  const {isAwaitingAiConsent} = useAiConsent()
  const {isFirstEntryPermissionFlowActive} = useFirstEntryPermissionFlow()
  const {isSettingsOpen} = useSettingsSheet()
  // Any one of the three flows is enough to hold back the setup prompts. The flag doesn't affect
  // the two unlock screens.
  const layers = getVisibleLockScreens(auth, {
    suppressesPrompts:
      shouldSuppressPrompts || isAwaitingAiConsent || isFirstEntryPermissionFlowActive,
    isSettingsOpen,
  })

  const label = biometricName(auth.biometricLabel)
  // Errors are in the session's state, which the lock screens show.
  const ignoreErrors = (work: () => Promise<unknown>) => () => void work().catch(() => {})
  // The wrapped handler returns nothing, and a rejection is swallowed instead of surfacing as an
  // unhandled one.
  const unlockWithBiometrics = ignoreErrors(auth.unlockWithBiometrics)
  const openBiometricSettings = ignoreErrors(auth.openBiometricSettings)
  // Unlike the wrapped handlers, this one returns its promise, so a lock screen can wait for the
  // sign-out. The promise resolves even if signing out fails.
  const logout = () => auth.logout().catch(() => {})
  return (
    <>
      {isUnlockRequired(auth) ? <Cover /> : null}
      <BiometricSetupSheet
        visible={layers.biometricSetup}
        state={auth.biometricSetupState}
        label={label}
        loading={auth.isBiometricAuthenticating}
        onEnable={() => auth.enableBiometricUnlock().catch(() => false)}
        onAcknowledgeSuccess={auth.acknowledgeBiometricSetupSuccess}
        onDismiss={ignoreErrors(auth.dismissBiometricSetupPrompt)}
        onOpenSettings={openBiometricSettings}
      />
      <BiometricLockScreen
        visible={layers.biometricLock}
        error={auth.biometricUnlockError}
        label={label}
        loading={auth.isBiometricAuthenticating}
        onUnlock={unlockWithBiometrics}
        onLogout={logout}
        onOpenSettings={openBiometricSettings}
      />
      <PinGate
        setupVisible={layers.pinSetup}
        setupMode={auth.pinSetupMode}
        unlockRequired={layers.pinLock}
        unlockError={auth.pinUnlockError}
        loading={auth.isPinAuthenticating || auth.isBiometricAuthenticating}
        biometricEnabled={auth.biometricEnabled}
        biometricLabel={label}
        onSetPin={auth.setPin}
        onDismissSetup={auth.dismissPinSetupPrompt}
        onUnlock={auth.unlockWithPin}
        onUnlockWithBiometrics={unlockWithBiometrics}
        onReauthenticate={auth.reauthenticateForPin}
        onLogout={logout}
      />
    </>
  )
}

/**
 * Hides the app behind the system's biometric prompt, which covers only part of the screen. Shows the same
 * loader as the tabs.
 */
const Cover = () => (
  <View style={StyleSheet.absoluteFill}>
    <TandeoLoader />
  </View>
)
