import {usePathname} from 'expo-router'
import type {ReactNode} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {BiometricLockScreen} from '@/auth/lock/BiometricLockScreen'
import {BiometricSetupSheet} from '@/auth/lock/BiometricSetupSheet'
import {PinGate} from '@/auth/pin/PinGate'
import {isPublicRoute} from '@/auth/postAuthRedirect'
import {useFirstEntryPermissionFlow} from '@/onboarding/FirstEntryPermissionFlowProvider'
import {useOnboarding} from '@/onboarding/OnboardingProvider'
import {useSettingsSheet} from '@/settings/SettingsSheetProvider'
import {lockLayers} from './lockLayers'

/** Lays the lock's screens over the app, which stays mounted and keeps its state beneath them. */
export function BiometricGate({children}: {children: ReactNode}) {
  const isPublic = isPublicRoute(usePathname())
  return (
    <>
      {children}
      {isPublic ? null : <LockLayers />}
    </>
  )
}

function LockLayers() {
  const auth = useAuth()
  const {shouldSuppressPrompts} = useOnboarding()
  const {isAwaitingAiConsent} = useAiConsent()
  const {isFirstEntryPermissionFlowActive} = useFirstEntryPermissionFlow()
  const {isSettingsOpen} = useSettingsSheet()
  const layers = lockLayers(auth, {
    holdsPrompts: shouldSuppressPrompts || isAwaitingAiConsent || isFirstEntryPermissionFlowActive,
    isSettingsOpen,
  })

  // What went wrong stands in the session's state, which the screens show.
  const quietly = (work: () => Promise<unknown>) => () => void work().catch(() => {})
  const unlockWithBiometrics = quietly(auth.unlockWithBiometrics)
  const openBiometricSettings = quietly(auth.openBiometricSettings)
  const logout = () => auth.logout().catch(() => {})
  return (
    <>
      <BiometricSetupSheet
        visible={layers.biometricSetup}
        state={auth.biometricSetupState}
        label={auth.biometricLabel}
        loading={auth.isBiometricAuthenticating}
        onEnable={() => auth.enableBiometricUnlock().catch(() => false)}
        onAcknowledgeSuccess={auth.acknowledgeBiometricSetupSuccess}
        onDismiss={quietly(auth.dismissBiometricSetupPrompt)}
        onOpenSettings={openBiometricSettings}
      />
      <BiometricLockScreen
        visible={layers.biometricLock}
        error={auth.biometricUnlockError}
        label={auth.biometricLabel}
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
        biometricLabel={auth.biometricLabel}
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
