import {useRouter} from 'expo-router'
import {useEffect} from 'react'
import type {NotificationTap} from '@/platform/types'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {getTaskHelpNotificationRoute, getTaskRunNotificationRoute} from '../payloads'
import {getNotificationsApi} from '../presentation'

/**
 * Opens what a tapped push about an agent's run or about task help is about, also when the tap has
 * started the app. Taps on other notifications are left to their owners.
 */
export function TaskRunPushCoordinator() {
  const router = useRouter()
  // Back to the one frame of tabs: anything else would put a second one above it.
  const open = useLatestCallback((route: string) => router.dismissTo(route))

  useEffect(() => {
    let isGone = false
    let stop = () => {}
    // The tap that started the app may come twice: as the last one, and by itself.
    const followed = new Set<string>()
    getNotificationsApi()
      .then(notifications => {
        if (!notifications || isGone) return
        const follow = (tap: NotificationTap) => {
          const route =
            getTaskHelpNotificationRoute(tap.data) ?? getTaskRunNotificationRoute(tap.data)
          if (!route) return
          const key = `${tap.notificationId}:${tap.actionId}`
          if (!followed.has(key)) {
            followed.add(key)
            open(route)
          }
          notifications.finishTap(tap)
        }
        stop = notifications.onTap(follow)
        const last = notifications.getLastTap()
        if (last) follow(last)
      })
      // Without notifications there are no taps.
      .catch(() => {})
    return () => {
      isGone = true
      stop()
    }
  }, [open])
  return null
}
