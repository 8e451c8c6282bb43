import {useRef, useState} from 'react'
import {useAuth} from '../AuthProvider'

/** Asks, lets whoever shows the question close, then ends the session. */
export function useSignOut(onBeforeSessionExit?: () => Promise<void>) {
  const {logout} = useAuth()
  const [state, setState] = useState<'idle' | 'asking' | 'running'>('idle')
  const isRunning = useRef(false)

  async function performSignOut() {
    // A second press may come before the dialog has been drawn again.
    if (isRunning.current) return
    isRunning.current = true
    setState('running')
    try {
      await onBeforeSessionExit?.()
      await logout()
    } catch {
      // The session has told what there is to tell.
    }
    isRunning.current = false
    setState('idle')
  }

  return {
    ask: () => setState('asking'),
    dialog: {
      visible: state === 'asking',
      isLoading: state === 'running',
      onCancel: () => setState('idle'),
      onConfirm: () => void performSignOut(),
    },
  }
}
