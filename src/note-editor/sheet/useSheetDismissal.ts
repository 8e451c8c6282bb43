import {useEffect, useRef, useState} from 'react'
import {useLatestCallback} from '@/ui/useLatestCallback'

/** `dismiss` resolves after this time even if the sheet doesn't report that it has closed. */
const DISMISS_TIMEOUT_MS = 800

/** Provides `dismiss`, which closes the sheet and resolves after the closing animation. */
export function useSheetDismissal(visible: boolean) {
  const [isDismissed, setDismissed] = useState(false)
  const resolveDismissal = useRef<(() => void) | null>(null)
  const settle = useLatestCallback(() => {
    resolveDismissal.current?.()
    resolveDismissal.current = null
  })
  useEffect(() => settle, [settle])
  const isShown = visible && !isDismissed
  const dismiss = useLatestCallback(async () => {
    settle()
    if (!isShown) return
    setDismissed(true)
    await new Promise<void>(resolve => {
      const timeout = setTimeout(resolve, DISMISS_TIMEOUT_MS)
      resolveDismissal.current = () => {
        clearTimeout(timeout)
        resolve()
      }
    })
  })
  return {isShown, dismiss, onDismissed: settle}
}
