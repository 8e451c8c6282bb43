import {useMemo} from 'react'
import {useAuth} from './AuthProvider'
import {withTimeout} from './api/timeout'
import type {ApiFetch} from './types'

/** Returns `apiFetch` with a timeout of one minute, for requests without AI that show a spinner. */
export function useApiFetchWithTimeout(): ApiFetch {
  const {apiFetch} = useAuth()
  return useMemo(() => withTimeout(apiFetch), [apiFetch])
}
