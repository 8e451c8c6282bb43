import BellRing from 'lucide-react-native/icons/bell-ring'
import {StyleSheet, View} from 'react-native'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {LockQuestion} from '@/auth/lock/LockQuestion'
import type {ApiFetch} from '@/auth/types'
import {systemCopy} from '@/i18n/systemCopy'
import {savePushPromptAnswered} from '@/notifications/push/pushPrompt'
import {
  describePushRegistrationFailure,
  registerCurrentDeviceForPush,
} from '@/notifications/push/pushRegistration'
import {showAlert} from '@/platform/alerts'
import {analytics} from '@/platform/analytics/analytics'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useSingleFlight} from '@/ui/useSingleFlight'

interface NotificationPermissionSheetProps {
  visible: boolean
  userId: string | undefined
  apiFetch: ApiFetch
  fingerprint: string
  /** Called when the user dismisses the prompt. */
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
  const {isBusy, run} = useSingleFlight()
  const copy = systemCopy.push

  /** Requests the permission. Whatever the result, this user isn't prompted again on this device. */
  async function enable(userId: string) {
    let result = 'error'
    let showFailure = () => {}
    try {
      const registration = await registerCurrentDeviceForPush({
        apiFetch,
        fingerprint,
        requestPermission: true,
      })
      await savePushPromptAnswered(userId)
      result = registration.status
      const failure = describePushRegistrationFailure(registration)
      if (failure) showFailure = () => showAlert(copy.enableFailedTitle, failure)
    } catch (error) {
      await savePushPromptAnswered(userId).catch(() => {})
      showFailure = () => showErrorAlert(copy.enableFailedTitle, error)
    }
    onAnswered()
    analytics.capture('notification permission result', {result})
    showFailure()
  }

  if (!visible) return null
  return (
    <LockQuestion
      icon={
        <View style={[styles.icon, {backgroundColor: colors.amberSoft}]}>
          <BellRing size={28} strokeWidth={1.9} color={colors.amber} />
        </View>
      }
      title={copy.gateTitle}
      text={copy.gateBody}
      action={copy.enable}
      dismissal={copy.notNow}
      busy={isBusy}
      onPress={() => userId && void run(() => enable(userId))}
      onDismiss={onClose}
    />
  )
}

const styles = StyleSheet.create({
  icon: {
    width: 64,
    height: 64,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 32,
  },
})
