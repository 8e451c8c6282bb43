import {useEffect, useState} from 'react'

/**
 * Returns true for the first render only, so that a newly opened tab shows its loader before it renders its
 * long content.
 */
export function useInitialTabLoading() {
  const [loading, setLoading] = useState(true)
  useEffect(() => setLoading(false), [])
  return loading
}
