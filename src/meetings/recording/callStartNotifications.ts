import type {CalendarEvent} from '@/data/types'
import type {Notifications} from '@/platform/types'
import {getCallRecordingEvents} from './calls'
import {callRecordingCopy} from './copy'

/** Notifications at the start of each call that offer to record it. */

const CHANNEL = 'call-recordings'
const CATEGORY = 'meetingRecordingV2'
const KIND = 'call-recording-start'
export const START_ACTION = 'startRecording'
export const DECLINE_ACTION = 'declineRecording'
const WINDOW_MS = 30 * 24 * 60 * 60 * 1000
/** iOS limits the number of scheduled notifications per app. */
const MAX_SCHEDULED = 50

interface CallNotificationData extends Record<string, unknown> {
  kind: typeof KIND
  eventId?: unknown
  occurrenceKey: string
  /** The scheduled time, which the system doesn't return. */
  startAt?: unknown
}

export const isCallNotificationData = (
  data: Readonly<Record<string, unknown>>,
): data is CallNotificationData => data.kind === KIND && typeof data.occurrenceKey === 'string'

/**
 * Read once, because the notification's buttons keep the language in which they were registered.
 */
let texts: {body: string; start: string; skip: string} | undefined
const getTexts = () =>
  (texts ??= {
    body: callRecordingCopy.notificationBody,
    start: callRecordingCopy.startRecording,
    skip: callRecordingCopy.skip,
  })

async function register(notifications: Notifications) {
  const {start, skip} = getTexts()
  await notifications.setCategory({
    id: CATEGORY,
    actions: [
      {id: START_ACTION, title: start, opensApp: true},
      {id: DECLINE_ACTION, title: skip, opensApp: false},
    ],
  })
  const category = (await notifications.getCategories()).find(({id}) => id === CATEGORY)
  if (![START_ACTION, DECLINE_ACTION].every(id => category?.actionIds.includes(id)))
    throw new Error('Call recording notification actions were not registered')
}

let registration: Promise<void> | undefined

export const ensureCallNotificationCategory = (notifications: Notifications) =>
  (registration ??= register(notifications).catch((error: unknown) => {
    registration = undefined
    throw error
  }))

/**
 * Schedules a notification for the start of each upcoming call that isn't in `handled`, and cancels outdated ones.
 */
export async function syncCallStartNotifications(
  notifications: Notifications,
  events: readonly CalendarEvent[],
  handled: ReadonlySet<string>,
  now: number,
): Promise<void> {
  if ((await notifications.getPermission()) !== 'granted') return
  await notifications.setChannel({
    id: CHANNEL,
    name: callRecordingCopy.channelName,
    vibration: [0, 250, 150, 250],
    lightColor: '#D97824',
  })
  await ensureCallNotificationCategory(notifications)
  const {body} = getTexts()
  const calls = getCallRecordingEvents(events)
    .filter(
      ({occurrenceKey, startAt}) =>
        !handled.has(occurrenceKey) &&
        startAt.getTime() > now &&
        startAt.getTime() <= now + WINDOW_MS,
    )
    .slice(0, MAX_SCHEDULED)
  const missing = new Map(calls.map(call => [call.occurrenceKey, call]))
  for (const scheduled of await notifications.getScheduled()) {
    const {data} = scheduled
    if (!isCallNotificationData(data)) continue
    // An occurrence of a series keeps its key when it is moved, so compare the start time too.
    const call = missing.get(data.occurrenceKey)
    const isUpToDate =
      call !== undefined &&
      call.startAt.toISOString() === data.startAt &&
      scheduled.body === body &&
      scheduled.categoryId === CATEGORY
    if (isUpToDate) missing.delete(data.occurrenceKey)
    else await notifications.cancelScheduled(scheduled.id)
  }
  await Promise.all(
    [...missing.values()].map(({event, startAt, occurrenceKey}) =>
      notifications.schedule({
        title: callRecordingCopy.eventStarting(event.title ?? ''),
        body,
        categoryId: CATEGORY,
        data: {kind: KIND, eventId: event.id, occurrenceKey, startAt: startAt.toISOString()},
        date: startAt,
        channelId: CHANNEL,
      }),
    ),
  )
}
