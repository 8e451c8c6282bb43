import KeyRound from 'lucide-react-native/icons/key-round'
import MonitorSmartphone from 'lucide-react-native/icons/monitor-smartphone'
import ScanFace from 'lucide-react-native/icons/scan-face'
import ShieldCheck from 'lucide-react-native/icons/shield-check'
import {View} from 'react-native'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {biometricName} from '@/auth/lock/biometricName'
import {pinCopy} from '@/auth/pin/pinCopy'
import type {AuthContextValue} from '@/auth/types'
import {SettingsActionButton} from '../controls/SettingsActionButton'
import {SettingsGroup} from '../controls/SettingsGroup'
import {SettingsInfo} from '../controls/SettingsInfo'
import {SettingsRow} from '../controls/SettingsRow'
import {SwitchLikeControl} from '../controls/SwitchLikeControl'
import {settingsCopy} from '../copy'
import {ActiveSessionsGroup} from './ActiveSessionsGroup'
import {PasswordRow} from './PasswordRow'
import {useActiveSessions} from './useActiveSessions'

type BiometricProps = Pick<
  AuthContextValue,
  | 'biometricAvailability'
  | 'biometricUnavailableReason'
  | 'biometricEnabled'
  | 'biometricLabel'
  | 'isBiometricAuthenticating'
  | 'enableBiometricUnlock'
  | 'disableBiometricUnlock'
> & {onOpenBiometricSettings: () => Promise<void>}

type PinProps = Pick<AuthContextValue, 'isPinAuthenticating' | 'pinEnabled'> & {
  /** Opens the sheet to set or change the PIN. */
  onSetPin: () => void
  /** Opens the sheet to remove the PIN, which asks for the current one. */
  onDisablePin: () => Promise<void>
}

type SecurityPanelProps = BiometricProps &
  PinProps &
  Pick<AuthContextValue, 'apiFetch'> & {
    /** The address to which the password reset link is sent. */
    email: string | null
    /** Scrolls to the sessions at the end of the panel. */
    onShowSessions: () => void
  }

export function SecurityPanel(props: SecurityPanelProps) {
  const {apiFetch, email} = props
  const sessions = useActiveSessions(apiFetch)
  const {groups, security} = settingsCopy
  return (
    <>
      <SettingsGroup title={groups.security}>
        <BiometricRows {...props} />
        <PinRows {...props} />
        <SettingsRow
          icon={MonitorSmartphone}
          title={security.activeSessions}
          subtitle={security.sessionsSubtitle}
          onPress={() => {
            void sessions.loadSessions()
            props.onShowSessions()
          }}
        />
        <PasswordRow apiFetch={apiFetch} email={email} />
      </SettingsGroup>
      <ActiveSessionsGroup {...sessions} />
    </>
  )
}

/** Shows an alert on failure. A canceled prompt needs none, because the switch doesn't move. */
async function changeSetting(change: () => unknown) {
  try {
    await change()
  } catch (error) {
    showErrorAlert(settingsCopy.misc.settingChangeFailed, error, settingsCopy.misc.tryAgain)
  }
}

function BiometricRows({
  biometricAvailability: availability,
  biometricUnavailableReason: reason,
  biometricEnabled,
  biometricLabel,
  isBiometricAuthenticating,
  enableBiometricUnlock,
  disableBiometricUnlock,
  onOpenBiometricSettings,
}: BiometricProps) {
  const {biometric, misc} = settingsCopy
  const name = biometricName(biometricLabel)
  const isOn = biometricEnabled && availability === 'available'
  const status = {
    checking: () => misc.biometricChecking,
    available: () => (isOn ? misc.biometricOn(name) : misc.biometricOff(name)),
    unavailable: () =>
      reason === 'notEnrolled' ? misc.biometricNotEnrolled(name) : misc.biometricUnavailable(name),
  }
  const toggle = (on: boolean) =>
    changeSetting(() =>
      on ? enableBiometricUnlock({showResultPrompt: false}) : disableBiometricUnlock(),
    )
  return (
    <>
      <SettingsRow
        icon={ScanFace}
        title={biometric.title(name)}
        subtitle={biometric.description(name)}
        disabled={isBiometricAuthenticating || availability === 'checking'}
        right={
          <SwitchLikeControl
            accessibilityLabel={biometric.title(name)}
            value={isOn}
            disabled={isBiometricAuthenticating || availability !== 'available'}
            onChange={on => void toggle(on)}
          />
        }
      />
      <SettingsInfo text={status[availability]()} tone={isOn ? 'success' : 'default'} />
      {reason === 'notEnrolled' && (
        <View style={{padding: 14}}>
          <SettingsActionButton
            label={biometric.settings}
            onPress={() => void changeSetting(onOpenBiometricSettings)}
          />
        </View>
      )}
      <SettingsInfo icon={ShieldCheck} text={biometric.hint(name)} />
    </>
  )
}

function PinRows({isPinAuthenticating, pinEnabled, onSetPin, onDisablePin}: PinProps) {
  const title = pinEnabled ? pinCopy.change : pinCopy.set
  return (
    <>
      <SettingsRow
        icon={KeyRound}
        title={title}
        subtitle={pinCopy.description}
        disabled={isPinAuthenticating}
        onPress={onSetPin}
        right={
          <SwitchLikeControl
            accessibilityLabel={title}
            value={pinEnabled}
            disabled={isPinAuthenticating}
            onChange={on => void changeSetting(on ? onSetPin : onDisablePin)}
          />
        }
      />
      <SettingsInfo
        text={pinEnabled ? pinCopy.enabled : pinCopy.disabled}
        tone={pinEnabled ? 'success' : 'default'}
      />
      <SettingsInfo icon={ShieldCheck} text={pinCopy.hint} />
    </>
  )
}
