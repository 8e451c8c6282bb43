/*
 * Turns a notification into the in-app path that it opens, or `undefined` when it leads nowhere.
 * The first rule that matches decides: help and run routes, then the kind in `data`, then reports
 * and the AI source, and last a single task, event or note. That last group needs the source ID to
 * be in the matching known set.
 */
import {isMorningDigest} from '@/notifications/openable'
import {
  encodeQueryValue,
  getTaskHelpNotificationRoute,
  getTaskRunNotificationRoute,
  isPmProjectUpdateNotificationData,
} from '@/notifications/payloads'
import type {NotificationRecord} from '@/notifications/types'

/** What the account's store holds now: a notification about anything else leads nowhere. */
export interface KnownEntityIds {
  taskIds: ReadonlySet<string>
  eventIds: ReadonlySet<string>
  noteIds: ReadonlySet<string>
}

/** The screen that a notification is about. */
export function getNotificationRoute(
  notification: NotificationRecord,
  known: KnownEntityIds,
): string | undefined {
  const runRoute =
    getTaskHelpNotificationRoute(notification) ?? getTaskRunNotificationRoute(notification)
  if (runRoute) return runRoute

  const {data, sourceType, sourceId} = notification
  // Invalid data of this kind ends here with `undefined` and doesn't fall through to the source
  // rules below.
  if (data?.kind === 'pm-project-update') {
    return isPmProjectUpdateNotificationData(data)
      ? `/ai?pmProjectId=${encodeQueryValue(data.workspaceId as string)}`
      : undefined
  }
  if (data?.kind === 'daily-report') {
    return `/ai?tab=report&reportDate=${encodeQueryValue(reportDateOf(notification))}&from=push`
  }
  if (sourceType === 'ai' || isMorningDigest(notification)) return '/ai?tab=report&from=push'

  // Checked only now, because the routes above work without a source ID.
  if (!sourceId) return undefined
  const id = encodeQueryValue(sourceId)
  if (sourceType === 'task' && known.taskIds.has(sourceId)) return `/tasks?openTaskId=${id}`
  if (sourceType === 'event' && known.eventIds.has(sourceId)) return `/calendar?openEventId=${id}`
  if (sourceType === 'note' && known.noteIds.has(sourceId)) return `/notes?openNoteId=${id}`
  return undefined
}

/**
 * The last resort for a source ID is the text after its last colon: 'daily-report:a:b' gives 'b'.
 */
function reportDateOf({data, sourceId}: NotificationRecord): string {
  if (typeof data?.reportDate === 'string') return data.reportDate
  const encoded = typeof data?.url === 'string' && /[?&]date=([^&]+)/.exec(data.url)?.[1]
  if (encoded) return decoded(encoded)
  if (sourceId?.startsWith('daily-report:')) return sourceId.slice(sourceId.lastIndexOf(':') + 1)
  return 'yesterday'
}

/**
 * `decodeURIComponent` throws on a malformed escape such as '%E0%', in which case the raw text is
 * used.
 */
function decoded(text: string) {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}
