import {useCallback, useInsertionEffect, useRef} from 'react'

/**
 * A function that never changes and always runs the one given last: for gestures and animations,
 * which outlive many redraws of their owner. Not to be called while drawing.
 */
export function useLatestCallback<Args extends unknown[], Result>(
  callback: (...args: Args) => Result,
) {
  const latest = useRef(callback)
  useInsertionEffect(() => {
    latest.current = callback
  })
  return useCallback((...args: Args) => latest.current(...args), [])
}
