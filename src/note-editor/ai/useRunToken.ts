import {useEffect, useEffectEvent, useState} from 'react'

/**
 * Calls `start` when the sheet opens, and again for each new token while it is open. Returns true until the request has
 * started, so that the sheet doesn't show the previous result for a moment.
 */
export function useRunToken(visible: boolean, token: number | undefined, start: () => void) {
  const [startedFor, setStartedFor] = useState<number | null>(null)
  if (!visible && startedFor !== null) setStartedFor(null)
  const currentToken = token ?? 0
  const isDue = visible && startedFor !== currentToken
  const begin = useEffectEvent(() => {
    setStartedFor(currentToken)
    start()
  })
  useEffect(() => {
    if (isDue) begin()
  }, [isDue])
  return isDue
}
