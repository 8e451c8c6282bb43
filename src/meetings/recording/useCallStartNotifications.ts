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

const SYNC_EVERY_MS = 60_000

/** The calls that nobody is to be asked about again; null until the device has told. */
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

/** Announces the calls of the calendar, and hands over the one that the user answers for. */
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
  /** Two at once would each schedule what both miss. */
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
    const timer = setInterval(sync, SYNC_EVERY_MS)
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
  /** False for a tap about something else, or about a call that isn't on the device yet. */
  const follow = useLatestCallback(({notificationId, actionId, data}: NotificationTap) => {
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
    let isGone = false
    let stop = () => {}
    getNotificationsApi()
      .then(notifications => {
        if (!notifications || isGone) return
        const take = (tap: NotificationTap) => {
          if (follow(tap)) notifications.finishTap(tap)
        }
        stop = notifications.onTap(take)
        const last = notifications.getLastTap()
        if (last) take(last)
      })
      .catch(() => {})
    return () => {
      isGone = true
      stop()
    }
  }, [events, isReady, follow])
}
