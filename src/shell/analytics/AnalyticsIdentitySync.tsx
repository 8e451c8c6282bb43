/*
 * Renders nothing and passes the session's state to the identity sync on mount and after each
 * change.
 */
import {useEffect, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {analytics} from '@/platform/analytics/analytics'
import {createIdentitySync} from './identitySync'

export function AnalyticsIdentitySync() {
  const {isBootstrapping, user} = useAuth()
  // Created once, because the closure remembers the last user between calls.
  const [sync] = useState(() => createIdentitySync(analytics))
  const userId = user?.id ?? null
  useEffect(() => sync(isBootstrapping, userId), [sync, isBootstrapping, userId])
  return null
}
