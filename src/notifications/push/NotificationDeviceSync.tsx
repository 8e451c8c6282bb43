import {useEffect} from 'react'
import {isRecord} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {getNotificationsApi} from '../presentation'
import {registerCurrentDeviceForPush} from './pushRegistration'

/**
 * Renews this phone's push token once each time the session becomes usable, where the account wants
 * push. Nobody asked for it, so nobody hears of its failures, and the next time comes soon.
 */
export function NotificationDeviceSync() {
  const {apiFetch, fingerprint, isAuthenticated, isBootstrapping} = useAuth()
  const isUsable = isAuthenticated && !isBootstrapping && fingerprint !== ''
  useEffect(() => {
    if (!isUsable) return
    let isOutdated = false
    const renew = async () => {
      if (!(await getNotificationsApi())) return
      const settings = await apiFetch('/user-settings')
      const wantsPush =
        isRecord(settings) &&
        settings.notificationsEnabled === true &&
        settings.pwaNotificationsEnabled === true
      if (isOutdated || !wantsPush) return
      await registerCurrentDeviceForPush({apiFetch, fingerprint, requestPermission: false})
    }
    renew().catch(() => {})
    return () => void (isOutdated = true)
  }, [apiFetch, fingerprint, isUsable])
  return null
}
