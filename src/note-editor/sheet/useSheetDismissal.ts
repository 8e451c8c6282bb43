import {useEffect, useRef, useState} from 'react'
import {useLatestCallback} from '@/ui/useLatestCallback'

/** A sheet that never reports its end must not hold up what comes after. */
const DISMISS_TIMEOUT_MS = 800

/** Lets the sheet's own flows close it and wait until it has gone. */
export function useSheetDismissal(visible: boolean) {
  const [isDismissed, setDismissed] = useState(false)
  const end = useRef<(() => void) | null>(null)
  const settle = useLatestCallback(() => {
    end.current?.()
    end.current = null
  })
  useEffect(() => settle, [settle])
  const isShown = visible && !isDismissed
  const dismiss = useLatestCallback(async () => {
    settle()
    if (!isShown) return
    setDismissed(true)
    await new Promise<void>(resolve => {
      const patience = setTimeout(resolve, DISMISS_TIMEOUT_MS)
      end.current = () => {
        clearTimeout(patience)
        resolve()
      }
    })
  })
  return {isShown, dismiss, onDismissed: settle}
}
