import {useEffect, useState} from 'react'

/**
 * True for the first drawing only: a tab that opens shows its loader at once and builds its long
 * content after that.
 */
export function useInitialTabLoading() {
  const [loading, setLoading] = useState(true)
  useEffect(() => setLoading(false), [])
  return loading
}
