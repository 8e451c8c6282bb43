import {useEffect, useEffectEvent, useState} from 'react'

/**
 * Starts a sheet's request once at each opening, and again for each new token while it is open. True while
 * a request is due that hasn't begun, so that the sheet never shows the last answer for a moment.
 */
export function useRunToken(visible: boolean, token: number | undefined, start: () => void) {
  const [startedFor, setStartedFor] = useState<number | null>(null)
  if (!visible && startedFor !== null) setStartedFor(null)
  const wanted = token ?? 0
  const isDue = visible && startedFor !== wanted
  const begin = useEffectEvent(() => {
    setStartedFor(wanted)
    start()
  })
  useEffect(() => {
    if (isDue) begin()
  }, [isDue])
  return isDue
}
