import {useEffect} from 'react'
import {useLatestCallback} from './useLatestCallback'

const waiting: (() => void)[] = []

const onKey = (event: KeyboardEvent) => {
  if (event.key === 'Escape') waiting.at(-1)?.()
}

/** Escape is the browser's back key. */
export function useBackKey(active: boolean, onBack: () => void) {
  const back = useLatestCallback(onBack)
  useEffect(() => {
    if (!active) return
    // On the window, because an open modal above takes the key at the document.
    if (waiting.length === 0) window.addEventListener('keyup', onKey)
    waiting.push(back)
    return () => {
      waiting.splice(waiting.lastIndexOf(back), 1)
      if (waiting.length === 0) window.removeEventListener('keyup', onKey)
    }
  }, [active, back])
}
