import type {BiometricSetupState} from '../types'
import {biometricCopy} from './biometricCopy'
import {BiometricIcon} from './BiometricIcon'
import {LockQuestion} from './LockQuestion'

interface BiometricSetupSheetProps {
  visible: boolean
  state: BiometricSetupState
  label: string
  loading: boolean
  /** Resolves with whether biometric unlock was turned on. */
  onEnable: () => Promise<boolean>
  onAcknowledgeSuccess: () => void
  onDismiss: () => void
  onOpenSettings: () => void
}

export const BiometricSetupSheet = ({visible, ...props}: BiometricSetupSheetProps) =>
  visible ? <Offer {...props} /> : null

function Offer({
  state,
  label,
  loading,
  onEnable,
  onAcknowledgeSuccess,
  onDismiss,
  onOpenSettings,
}: Omit<BiometricSetupSheetProps, 'visible'>) {
  const enable = async () => {
    if (await onEnable()) onAcknowledgeSuccess()
  }
  const contents = {
    offer: {
      title: biometricCopy.offerTitle(label),
      text: biometricCopy.offerBody,
      action: biometricCopy.enable,
      onPress: () => void enable(),
      dismissal: biometricCopy.notNow,
    },
    success: {
      title: biometricCopy.enabledTitle(label),
      text: biometricCopy.enabledBody,
      action: biometricCopy.great,
      onPress: onAcknowledgeSuccess,
      dismissal: null,
    },
    unavailable: {
      title: biometricCopy.notEnrolledTitle(label),
      text: biometricCopy.notEnrolledBody(label),
      action: biometricCopy.openSettings,
      onPress: onOpenSettings,
      dismissal: biometricCopy.notNow,
    },
    cancelled: {
      title: biometricCopy.cancelledTitle(label),
      text: biometricCopy.cancelledBody(label),
      action: biometricCopy.goToSettings,
      onPress: onOpenSettings,
      dismissal: biometricCopy.gotIt,
    },
  }
  return (
    <LockQuestion
      {...contents[state]}
      icon={<BiometricIcon state={state} />}
      busy={loading}
      onDismiss={onDismiss}
    />
  )
}
