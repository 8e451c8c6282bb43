import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import type {BiometricSetupState} from '../types'
import {biometricCopy} from './biometricCopy'
import {BiometricIcon} from './BiometricIcon'
import {LockButton} from './LockButton'
import {LockSheet} from './LockSheet'

interface BiometricSetupSheetProps {
  visible: boolean
  state: BiometricSetupState
  label: string
  loading: boolean
  /** Resolves with whether the lock was switched on. */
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
  const colors = useColors()
  const enable = async () => {
    if (await onEnable()) onAcknowledgeSuccess()
  }
  const faces = {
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
  const {title, text, action, onPress, dismissal} = faces[state]
  return (
    <LockSheet title={title} maxWidth={430} onClose={onDismiss}>
      <View style={styles.content}>
        <BiometricIcon state={state} />
        <Text accessibilityRole="header" style={[styles.title, {color: colors.ink}]}>
          {title}
        </Text>
        <Text accessibilityLiveRegion="polite" style={[styles.text, {color: colors.muted}]}>
          {text}
        </Text>
        <LockButton
          label={action}
          colors={colors}
          disabled={loading}
          loading={loading}
          onPress={onPress}
        />
        {dismissal === null ? null : (
          <LockButton
            secondary
            label={dismissal}
            colors={colors}
            disabled={loading}
            onPress={onDismiss}
          />
        )}
      </View>
    </LockSheet>
  )
}

const styles = StyleSheet.create({
  content: {gap: 12, paddingTop: 28, paddingHorizontal: 24},
  title: {
    marginTop: 4,
    fontFamily: 'PlushTrialMedium',
    fontSize: 21,
    lineHeight: 28,
    textAlign: 'center',
  },
  text: {marginBottom: 8, fontSize: 15, lineHeight: 21, textAlign: 'center'},
})
