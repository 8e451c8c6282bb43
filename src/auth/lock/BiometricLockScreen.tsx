import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {palettes} from '@/ui/theme/palettes'
import type {BiometricUnlockError} from '../types'
import {biometricCopy} from './biometricCopy'
import {BiometricIcon} from './BiometricIcon'
import {PillButton} from '../PillButton'
import {LockScreen} from './LockScreen'

type Failure = Exclude<BiometricUnlockError, 'none'>

interface LockProps {
  label: string
  loading: boolean
  onUnlock: () => void
  onLogout: () => Promise<void>
  onOpenSettings: () => void
}

interface BiometricLockScreenProps extends LockProps {
  visible: boolean
  error: BiometricUnlockError
}

/** Always light, to match the background picture. */
const colors = palettes.light

/** Shown only after a failed attempt. Before that, the system's biometric prompt covers the app. */
export const BiometricLockScreen = ({visible, error, ...props}: BiometricLockScreenProps) =>
  visible && error !== 'none' ? <LockContent error={error} {...props} /> : null

function LockContent({
  error,
  label,
  loading,
  onUnlock,
  onLogout,
  onOpenSettings,
}: LockProps & {error: Failure}) {
  const [isSigningOut, setIsSigningOut] = useState(false)
  async function signOutAndWait() {
    setIsSigningOut(true)
    await onLogout()
    setIsSigningOut(false)
  }

  const signOut = biometricCopy.signOut
  const contents = {
    temporarilyUnavailable: {
      title: biometricCopy.unavailableTitle(label),
      text: biometricCopy.unavailableBody,
      action: biometricCopy.tryAgain,
      exit: biometricCopy.usePassword,
    },
    failed: {
      // The "face not recognized" text only fits Face ID.
      title:
        label === 'Face ID' ? biometricCopy.faceFailedTitle : biometricCopy.authFailedTitle(label),
      text: biometricCopy.faceFailedBody,
      action: biometricCopy.tryAgain,
      exit: signOut,
    },
    cancelled: {
      title: biometricCopy.authFailedTitle(label),
      text: biometricCopy.authFailedBody,
      action: biometricCopy.retry,
      exit: signOut,
    },
    notEnrolled: {
      title: biometricCopy.notEnrolledTitle(label),
      text: biometricCopy.notEnrolledBody(label),
      action: biometricCopy.openSettings,
      exit: signOut,
    },
  }
  const {title, text, action, exit} = contents[error]
  const isUnavailable = error === 'notEnrolled' || error === 'temporarilyUnavailable'
  const busy = loading || isSigningOut
  return (
    <LockScreen title={title} colors={colors} hasPicture>
      <View style={styles.content}>
        <BiometricIcon
          compact
          state={isUnavailable ? 'unavailable' : 'cancelled'}
          palette={colors}
        />
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        <Text accessibilityLiveRegion="polite" style={styles.text}>
          {text}
        </Text>
        <PillButton
          label={action}
          colors={colors}
          disabled={busy}
          loading={busy}
          onPress={error === 'notEnrolled' ? onOpenSettings : onUnlock}
        />
        <PillButton
          secondary
          label={exit}
          colors={colors}
          disabled={busy}
          onPress={() => void signOutAndWait()}
        />
      </View>
    </LockScreen>
  )
}

const styles = StyleSheet.create({
  content: {gap: 12, marginTop: 12},
  title: {
    marginTop: 4,
    fontSize: 21,
    lineHeight: 27,
    fontWeight: '600',
    textAlign: 'center',
    color: colors.ink,
  },
  text: {marginBottom: 12, fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.muted},
})
