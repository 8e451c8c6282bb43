import {useState} from 'react'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useAuth} from '../AuthProvider'

/**
 * Asks for confirmation, waits for `onBeforeSessionExit`, for example to close a sheet, and signs out.
 * Without `onBeforeSessionExit`, the dialog stays open in its loading state until the session has ended.
 */
export function useSignOut(onBeforeSessionExit?: () => Promise<void>) {
  const {logout} = useAuth()
  const [isAsking, setAsking] = useState(false)
  const {isBusy, run} = useSingleFlight()

  const signOut = () =>
    run(async () => {
      if (onBeforeSessionExit) setAsking(false)
      try {
        await onBeforeSessionExit?.()
        await logout()
      } catch {
        // The session has already set its error message.
      }
    })

  return {
    ask: () => setAsking(true),
    dialog: {
      visible: isAsking,
      isLoading: isBusy,
      onCancel: () => setAsking(false),
      onConfirm: () => void signOut(),
    },
  }
}
