import {useRouter} from 'expo-router'
import {useEffect} from 'react'
import type {NotificationTap} from '@/platform/types'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {getTaskHelpNotificationRoute, getTaskRunNotificationRoute} from '../payloads'
import {getNotificationsApi} from '../presentation'

/**
 * Handles taps on push notifications about an agent's run or task help, also if the tap has started
 * the app. Other notifications are handled elsewhere.
 */
export function TaskRunPushCoordinator() {
  const router = useRouter()
  // `dismissTo` returns to the existing tabs. `push` would open a second set of tabs above them.
  const open = useLatestCallback((route: string) => router.dismissTo(route))

  useEffect(() => {
    let isUnmounted = false
    let stop = () => {}
    // The tap that started the app can be reported twice: by `getLastTap` and by `onTap`.
    const handledTaps = new Set<string>()
    getNotificationsApi()
      .then(notifications => {
        if (!notifications || isUnmounted) return
        const handleTap = (tap: NotificationTap) => {
          const route =
            getTaskHelpNotificationRoute(tap.data) ?? getTaskRunNotificationRoute(tap.data)
          if (!route) return
          const key = `${tap.notificationId}:${tap.actionId}`
          if (!handledTaps.has(key)) {
            handledTaps.add(key)
            open(route)
          }
          notifications.finishTap(tap)
        }
        stop = notifications.onTap(handleTap)
        const last = notifications.getLastTap()
        if (last) handleTap(last)
      })
      // Without the notifications API, no notification can be tapped, so the error is ignored.
      .catch(() => {})
    return () => {
      isUnmounted = true
      stop()
    }
  }, [open])
  return null
}
