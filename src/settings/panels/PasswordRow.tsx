import LockKeyhole from 'lucide-react-native/icons/lock-keyhole'
import {ActivityIndicator} from 'react-native'
import type {ApiFetch} from '@/auth/types'
import {showAlert} from '@/platform/alerts'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {SettingsRow} from '../controls/SettingsRow'
import {settingsCopy} from '../copy'

/**
 * Sends a password reset link by email instead of changing the password here, so that a stranger
 * with an unlocked phone can't change it.
 */
export function PasswordRow({apiFetch, email}: {apiFetch: ApiFetch; email: string | null}) {
  const colors = useColors()
  const {isBusy: isSending, run} = useSingleFlight()
  const {security} = settingsCopy
  const address = email?.trim() ?? ''

  async function requestPasswordReset() {
    try {
      const body = JSON.stringify({email: address})
      await apiFetch('/auth/password-reset/request', {method: 'POST', body})
      showAlert(settingsCopy.security.changePassword, settingsCopy.security.passwordResetSent)
    } catch {
      showAlert(settingsCopy.security.passwordResetError, settingsCopy.misc.tryAgain)
    }
  }

  function confirmPasswordReset() {
    if (!address) return showAlert(security.changePassword, security.passwordResetEmailMissing)
    showAlert(security.changePassword, security.passwordResetQuestion(address), [
      {text: settingsCopy.misc.cancel, style: 'cancel'},
      {text: security.sendPasswordReset, onPress: () => void run(requestPasswordReset)},
    ])
  }

  return (
    <SettingsRow
      icon={LockKeyhole}
      title={security.changePassword}
      subtitle={security.passwordSubtitle}
      disabled={isSending}
      right={isSending ? <ActivityIndicator size="small" color={colors.muted} /> : undefined}
      onPress={confirmPasswordReset}
    />
  )
}
