import BellRing from 'lucide-react-native/icons/bell-ring'
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {tellFailure} from '@/auth/api/tellFailure'
import {LockButton} from '@/auth/lock/LockButton'
import {LockSheet} from '@/auth/lock/LockSheet'
import type {ApiFetch} from '@/auth/types'
import {systemCopy} from '@/i18n/systemCopy'
import {showAlert} from '@/platform/alerts'
import {analytics} from '@/platform/analytics/analytics'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {rememberPushAnswer} from './permissionQuestion'
import {describePushRegistrationFailure, registerCurrentDeviceForPush} from './pushRegistration'

interface NotificationPermissionSheetProps {
  visible: boolean
  userId: string | undefined
  apiFetch: ApiFetch
  fingerprint: string
  /** "Not now", in whatever way. */
  onClose: () => void
  onAnswered: () => void
}

export function NotificationPermissionSheet({
  visible,
  userId,
  apiFetch,
  fingerprint,
  onClose,
  onAnswered,
}: NotificationPermissionSheetProps) {
  const colors = useColors()
  const [isBusy, setBusy] = useState(false)
  const copy = systemCopy.push

  /** Whatever comes of it, this user isn't asked again on this device. */
  async function enable() {
    if (!userId || isBusy) return
    setBusy(true)
    let result = 'error'
    let tell = () => {}
    try {
      const answer = await registerCurrentDeviceForPush({
        apiFetch,
        fingerprint,
        requestPermission: true,
      })
      await rememberPushAnswer(userId)
      result = answer.status
      const failure = describePushRegistrationFailure(answer)
      if (failure) tell = () => showAlert(copy.enableFailedTitle, failure)
    } catch (error) {
      await rememberPushAnswer(userId).catch(() => {})
      tell = () => tellFailure(copy.enableFailedTitle, error)
    }
    onAnswered()
    analytics.capture('notification permission result', {result})
    tell()
    setBusy(false)
  }

  if (!visible) return null
  return (
    <LockSheet title={copy.gateTitle} maxWidth={430} onClose={onClose}>
      <View style={styles.content}>
        <View style={[styles.icon, {backgroundColor: colors.amberSoft}]}>
          <BellRing size={28} strokeWidth={1.9} color={colors.amber} />
        </View>
        <Text accessibilityRole="header" style={[styles.title, {color: colors.ink}]}>
          {copy.gateTitle}
        </Text>
        <Text style={[styles.text, {color: colors.muted}]}>{copy.gateBody}</Text>
        <LockButton
          label={copy.enable}
          colors={colors}
          disabled={isBusy}
          loading={isBusy}
          onPress={() => void enable()}
        />
        <LockButton
          secondary
          label={copy.notNow}
          colors={colors}
          disabled={isBusy}
          onPress={onClose}
        />
      </View>
    </LockSheet>
  )
}

const styles = StyleSheet.create({
  content: {gap: 12, paddingTop: 28, paddingHorizontal: 24},
  icon: {
    width: 64,
    height: 64,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 32,
  },
  title: {
    marginTop: 4,
    fontFamily: 'PlushTrialMedium',
    fontSize: 21,
    lineHeight: 28,
    textAlign: 'center',
  },
  text: {marginBottom: 8, fontSize: 15, lineHeight: 21, textAlign: 'center'},
})
