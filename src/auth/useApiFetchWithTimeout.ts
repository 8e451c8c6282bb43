import {useMemo} from 'react'
import {useAuth} from './AuthProvider'
import {withTimeout} from './api/timeout'
import type {ApiFetch} from './types'

/** For requests that show a spinner and need no AI: they end after a minute. */
export function useApiFetchWithTimeout(): ApiFetch {
  const {apiFetch} = useAuth()
  return useMemo(() => withTimeout(apiFetch), [apiFetch])
}
