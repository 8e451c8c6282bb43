import {useEffect, useRef, useState} from 'react'
import type {CalendarEvent} from '@/data/types'
import {getNotificationsApi} from '@/notifications/presentation'
import {appState} from '@/platform/appState'
import {keyValueStore} from '@/platform/keyValue'
import type {NotificationTap} from '@/platform/types'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {type CallOccurrence, getCallRecordingEvents} from './calls'
import {
  DECLINE_ACTION,
  ensureCallNotificationCategory,
  isCallNotificationData,
  START_ACTION,
  syncCallStartNotifications,
} from './callStartNotifications'
import {loadHandledOccurrences, storeHandledOccurrences} from './handledOccurrences'

const SYNC_INTERVAL_MS = 60_000

/** Keys of calls that the user was already asked about; null until they are loaded. */
export function useHandledOccurrences() {
  const [handled, setHandled] = useState<ReadonlySet<string> | null>(null)
  useEffect(() => {
    void loadHandledOccurrences(keyValueStore).then(setHandled)
  }, [])
  const markOccurrenceHandled = useLatestCallback((key: string) => {
    const next = new Set(handled).add(key)
    setHandled(next)
    storeHandledOccurrences(keyValueStore, next).catch(() => {})
  })
  return {handled, markOccurrenceHandled}
}

/** Schedules notifications for upcoming calls and reports the call that the user responds to. */
export function useCallStartNotifications(
  events: readonly CalendarEvent[],
  {handled, markOccurrenceHandled}: ReturnType<typeof useHandledOccurrences>,
  onCall: (call: CallOccurrence, isToStart: boolean) => void,
) {
  useEffect(() => {
    getNotificationsApi()
      .then(notifications => notifications && ensureCallNotificationCategory(notifications))
      .catch(error =>
        console.warn('Unable to register meeting recording notification actions', error),
      )
  }, [])
  /** Syncs run one at a time; otherwise two would schedule the same notifications. */
  const lastSync = useRef(Promise.resolve())
  useEffect(() => {
    if (!handled) return
    let isOutdated = false
    async function run() {
      const notifications = isOutdated ? null : await getNotificationsApi()
      if (notifications)
        await syncCallStartNotifications(notifications, events, handled!, Date.now())
    }
    function sync() {
      lastSync.current = lastSync.current
        .then(run)
        .catch(error => console.warn('Unable to schedule call recording notifications', error))
    }
    sync()
    const timer = setInterval(sync, SYNC_INTERVAL_MS)
    const stop = appState.subscribe(state => {
      if (state === 'active') sync()
    })
    return () => {
      isOutdated = true
      clearInterval(timer)
      stop()
    }
  }, [events, handled])

  const [answered] = useState(() => new Set<string>())
  /**
   * Returns false if the notification isn't about a call, or if the call isn't on this device yet.
   */
  const handleTap = useLatestCallback(({notificationId, actionId, data}: NotificationTap) => {
    if (!isCallNotificationData(data)) return false
    const call = getCallRecordingEvents(events).find(
      ({event, occurrenceKey}) => occurrenceKey === data.occurrenceKey || event.id === data.eventId,
    )
    if (!call) return false
    const key = `${notificationId}:${actionId}`
    if (answered.has(key)) return true
    answered.add(key)
    if (actionId === DECLINE_ACTION) markOccurrenceHandled(call.occurrenceKey)
    else onCall(call, actionId === START_ACTION)
    return true
  })
  const isReady = handled !== null
  useEffect(() => {
    if (!isReady) return
    let isUnmounted = false
    let stop = () => {}
    getNotificationsApi()
      .then(notifications => {
        if (!notifications || isUnmounted) return
        const finishHandledTap = (tap: NotificationTap) => {
          if (handleTap(tap)) notifications.finishTap(tap)
        }
        stop = notifications.onTap(finishHandledTap)
        const last = notifications.getLastTap()
        if (last) finishHandledTap(last)
      })
      .catch(() => {})
    return () => {
      isUnmounted = true
      stop()
    }
  }, [events, isReady, handleTap])
}
