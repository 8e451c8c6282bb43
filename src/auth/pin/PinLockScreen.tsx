/*
 * Shows the lock screen while `visible` is true: the PIN panel, followed by buttons for
 * biometrics, a forgotten PIN and signing out. `usePinUnlock` supplies the entry, the key
 * handlers, the attempt number and the busy state, while the reason for a failed unlock comes from
 * the parent as `unlockError`. Signing out runs through the same hook.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {LockScreen} from '../lock/LockScreen'
import type {PinUnlockError} from '../types'
import {pinCopy} from './pinCopy'
import {PinEntryPanel} from './PinEntryPanel'
import {usePinUnlock} from './usePinUnlock'

interface UnlockProps {
  unlockError: PinUnlockError
  /**
   * Goes to `usePinUnlock` rather than to the panel; the panel and the buttons follow
   * `unlock.busy`.
   */
  loading: boolean
  biometricEnabled: boolean
  /**
   * Used only in the text of the biometric button, so it has no effect while `biometricEnabled` is
   * false.
   */
  biometricLabel: string
  onUnlock: (pin: string) => Promise<boolean>
  onUnlockWithBiometrics: () => void
  onReauthenticate: () => void
  onLogout: () => Promise<void>
}

export interface PinLockScreenProps extends UnlockProps {
  visible: boolean
}

/** Unmounted while hidden, so each lock starts with an empty entry. */
export const PinLockScreen = ({visible, ...props}: PinLockScreenProps) =>
  visible ? <LockContent {...props} /> : null

function LockContent({unlockError, loading, onUnlock, onLogout, ...props}: UnlockProps) {
  const {colors, mode} = useTheme()
  const unlock = usePinUnlock(loading, onUnlock)
  // The `Record` type requires an entry for each `PinUnlockError`, so a new error value doesn't
  // compile until it has a text here. Null leaves the error area empty.
  const errors: Record<PinUnlockError, string | null> = {
    none: null,
    invalid: pinCopy.invalid,
    restoreFailed: pinCopy.unlockFailed,
    cooldown: pinCopy.cooldown,
    reauthRequired: pinCopy.reauthRequired,
    deviceNotTrusted: pinCopy.deviceNotTrusted,
  }
  // A plain function and not a component: a component declared during rendering would be a new
  // type each time, and React would remount the buttons on every digit. The busy opacity takes
  // precedence over the pressed one.
  const button = (label: string, color: string, onPress: () => void) => (
    <Pressable
      role="button"
      disabled={unlock.busy}
      onPress={onPress}
      style={({pressed}) => [styles.button, {opacity: unlock.busy ? 0.5 : pressed ? 0.7 : 1}]}
    >
      <Text style={[styles.label, {color}]}>{label}</Text>
    </Pressable>
  )
  return (
    <LockScreen title={pinCopy.lockedTitle} colors={colors} hasPicture={mode === 'light'}>
      <PinEntryPanel
        onLock
        title={pinCopy.lockedTitle}
        body={pinCopy.lockedBody}
        entry={unlock.entry}
        error={errors[unlockError]}
        attempt={unlock.attempt}
        busy={unlock.busy}
        onDigit={unlock.pressDigit}
        onBackspace={unlock.pressDelete}
        onSubmit={unlock.pressSubmit}
      />
      <View style={styles.actions}>
        {props.biometricEnabled
          ? button(
              pinCopy.useFaceId(props.biometricLabel),
              colors.ink,
              props.onUnlockWithBiometrics,
            )
          : null}
        {button(pinCopy.forgot, colors.ink, props.onReauthenticate)}
        {/* Signing out waits for the service, which can take a while offline. */}
        {button(pinCopy.signOut, colors.muted, () => void unlock.run(onLogout))}
      </View>
    </LockScreen>
  )
}

const styles = StyleSheet.create({
  actions: {marginTop: 8},
  button: {
    minHeight: 40,
    paddingHorizontal: 16,
    alignSelf: 'center',
    justifyContent: 'center',
  },
  label: {fontSize: 15, lineHeight: 20, fontWeight: '600', textAlign: 'center'},
})
