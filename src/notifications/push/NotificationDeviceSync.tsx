import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {resumePushNotifications} from './pushRegistration'

/**
 * Renews this phone's push registration each time the session becomes usable. Failures are ignored, since the
 * next sign-in, unlock or start tries again.
 */
export function NotificationDeviceSync() {
  const {apiFetch, fingerprint, isAuthenticated, isBootstrapping, user} = useAuth()
  const userId = user?.id
  const isUsable = isAuthenticated && !isBootstrapping && fingerprint !== ''
  useEffect(() => {
    if (!isUsable || !userId) return
    let isCurrent = true
    resumePushNotifications(apiFetch, fingerprint, userId, () => isCurrent).catch(() => {})
    return () => void (isCurrent = false)
  }, [apiFetch, fingerprint, isUsable, userId])
  return null
}
