import {areTaskRunNotificationsSemanticDuplicates} from './payloads'
import type {NotificationRecord} from './types'

const getTime = ({timestamp}: NotificationRecord) => Date.parse(timestamp) || 0

export const newestFirst = (one: NotificationRecord, other: NotificationRecord) =>
  getTime(other) - getTime(one)

/** Returns the IDs of a notification and of the duplicates merged into it. */
export const getNotificationIds = ({id, duplicateIds = []}: NotificationRecord): string[] => [
  id,
  ...duplicateIds,
]

function withDuplicateIds(kept: NotificationRecord, other: NotificationRecord): NotificationRecord {
  const others = new Set([...getNotificationIds(kept), ...getNotificationIds(other)])
  others.delete(kept.id)
  return others.size > 0 ? {...kept, duplicateIds: [...others]} : kept
}

/**
 * Adds notifications to a list, replacing those with the same ID. Of two notifications about the
 * same status of an agent's run, only the later one is kept.
 */
export function mergeNotifications(
  existing: readonly NotificationRecord[],
  incoming: readonly NotificationRecord[],
): NotificationRecord[] {
  const merged = new Map(existing.map(record => [record.id, record]))
  for (const record of incoming) {
    const known = merged.get(record.id)
    const fresh = known ? withDuplicateIds(record, known) : record
    const duplicate = [...merged.values()].find(
      other => other.id !== record.id && areTaskRunNotificationsSemanticDuplicates(record, other),
    )
    if (!duplicate) {
      merged.set(fresh.id, fresh)
      continue
    }
    const isLater = Date.parse(fresh.timestamp) >= Date.parse(duplicate.timestamp)
    const [kept, dropped] = isLater ? [fresh, duplicate] : [duplicate, fresh]
    merged.delete(duplicate.id)
    merged.set(kept.id, {
      ...withDuplicateIds(kept, dropped),
      isRead: fresh.isRead && duplicate.isRead,
    })
  }
  return [...merged.values()].toSorted(newestFirst)
}
