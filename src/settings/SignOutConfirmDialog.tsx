import LogOut from 'lucide-react-native/icons/log-out'
import {SettingsDialog} from './controls/SettingsDialog'
import {settingsCopy} from './copy'

interface SignOutConfirmDialogProps {
  visible: boolean
  /** The sign-out runs: nothing here responds any more. */
  isLoading: boolean
  onCancel: () => void
  onConfirm: () => void
}

export function SignOutConfirmDialog({isLoading, ...dialog}: SignOutConfirmDialogProps) {
  const {dialogs} = settingsCopy
  return (
    <SettingsDialog
      {...dialog}
      icon={LogOut}
      tone="rose"
      title={dialogs.signOutTitle}
      text={dialogs.signOutDescription}
      locked={isLoading}
      cancelLabel={dialogs.signOutCancel}
      confirmLabel={isLoading ? dialogs.signOutLoading : dialogs.signOutConfirm}
    />
  )
}
