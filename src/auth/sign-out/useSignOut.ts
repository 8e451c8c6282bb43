import {useState} from 'react'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useAuth} from '../AuthProvider'

/**
 * Asks, lets whoever shows the question close, then ends the session. Where nothing closes before, the
 * question stays and says that it works, until the session takes it away.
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
        // The session has told what there is to tell.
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
