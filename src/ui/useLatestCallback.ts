import {useCallback, useInsertionEffect, useRef} from 'react'

/**
 * Returns a stable function that calls the latest `callback`, for gestures and animations that outlast
 * several renders. Don't call it during rendering.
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
