import {useMemo} from 'react'
import {systemClock} from '@/platform/clock'
import {useAuth} from './AuthProvider'
import {LIMIT_MS, withTimeLimit} from './api/timeLimit'
import type {ApiFetch} from './types'

/** How long an AI may think. */
export const AI_LIMIT_MS = 180_000

/** For whatever somebody looks at a spinner for: it ends, also when no answer comes. */
export function useTimedFetch(limitMs = LIMIT_MS): ApiFetch {
  const {apiFetch} = useAuth()
  return useMemo(() => withTimeLimit(apiFetch, systemClock, limitMs, limitMs), [apiFetch, limitMs])
}
