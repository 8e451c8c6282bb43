/*
 * Maps a notification to the in-app route that it opens, trying the most specific payloads first.
 * Task help and task runs come before project updates, daily reports and general AI notifications.
 * What remains needs a source record, whose current ID comes from the caller's lookup. A
 * notification that fits none of these yields undefined.
 */
import {PAYLOAD_KINDS} from './kinds'
import {isMorningDigest} from './openable'
import {
  encodeQueryValue,
  getTaskHelpNotificationRoute,
  getTaskRunNotificationRoute,
  isPmProjectUpdateNotificationData,
} from './payloads'
import type {NotificationRecord} from './types'

/** Path and query parameter that open a record of each kind. */
const screens = {
  task: '/tasks?openTaskId',
  event: '/calendar?openEventId',
  note: '/notes?openNoteId',
}
type RecordKind = keyof typeof screens

/**
 * `Object.hasOwn` keeps inherited names such as `toString` from passing as kinds.
 */
const hasScreen = (kind: unknown): kind is RecordKind =>
  typeof kind === 'string' && Object.hasOwn(screens, kind)

/**
 * Returns the record's current ID, or undefined if the record isn't in the store. Its notification
 * then can't be opened.
 */
export type FindRecordId = (kind: RecordKind, id: string) => string | undefined

/** Returns the route that a notification opens, if there is one. */
export function getNotificationRoute(
  notification: NotificationRecord,
  findId: FindRecordId,
): string | undefined {
  const runRoute =
    getTaskHelpNotificationRoute(notification) ?? getTaskRunNotificationRoute(notification)
  // A completed run without a note or usable link gives no route here, so the checks below can
  // still open its source.
  if (runRoute) return runRoute

  const {data, sourceType, sourceId} = notification
  if (data?.kind === PAYLOAD_KINDS.projectUpdate) {
    return isPmProjectUpdateNotificationData(data)
      ? `/ai?pmProjectId=${encodeQueryValue(data.workspaceId as string)}`
      : undefined
  }
  if (data?.kind === PAYLOAD_KINDS.dailyReport) {
    return `/ai?tab=report&reportDate=${encodeQueryValue(getReportDate(notification))}&from=push`
  }
  if (sourceType === 'ai' || isMorningDigest(notification)) return '/ai?tab=report&from=push'

  if (!sourceId || !hasScreen(sourceType)) return undefined
  // The returned ID can differ from `sourceId`, so the route is built from `id`.
  const id = findId(sourceType, sourceId)
  return id && `${screens[sourceType]}=${encodeQueryValue(id)}`
}

function getReportDate({data, sourceId}: NotificationRecord): string {
  if (typeof data?.reportDate === 'string') return data.reportDate
  // The pattern needs at least one character after `date=`, so an empty parameter falls through to
  // the source ID.
  const encoded = typeof data?.url === 'string' && /[?&]date=([^&]+)/.exec(data.url)?.[1]
  if (encoded) return decodeSafely(encoded)
  if (sourceId?.startsWith('daily-report:')) return sourceId.slice(sourceId.lastIndexOf(':') + 1)
  return 'yesterday'
}

function decodeSafely(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
