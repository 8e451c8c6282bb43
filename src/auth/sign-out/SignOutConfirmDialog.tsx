import LogOut from 'lucide-react-native/icons/log-out'
import {ConfirmDialog} from '@/ui/ConfirmDialog'
import {signOutCopy} from './copy'

interface SignOutConfirmDialogProps {
  visible: boolean
  /** True during the sign-out. All buttons are disabled. */
  isLoading: boolean
  onCancel: () => void
  onConfirm: () => void
}

export function SignOutConfirmDialog({isLoading, ...dialog}: SignOutConfirmDialogProps) {
  return (
    <ConfirmDialog
      {...dialog}
      icon={LogOut}
      tone="rose"
      title={signOutCopy.title}
      text={signOutCopy.description}
      locked={isLoading}
      cancelLabel={signOutCopy.cancel}
      confirmLabel={isLoading ? signOutCopy.loading : signOutCopy.confirm}
    />
  )
}
