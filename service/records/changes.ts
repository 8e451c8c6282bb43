/** The change log: for each user, which records changed, in order. Devices that were offline sync from it. */
import type {ServiceContext} from '../types'
import {getUserIdsWithAccess, hasPermission} from './access'
import {findRecord, isSeries, type StoredRecord} from './table'
import {createRecordSerializers} from './recordSerializers'

export const changesSchema = `
  CREATE TABLE IF NOT EXISTS changes (
    position INTEGER PRIMARY KEY AUTOINCREMENT,
    userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    kind TEXT NOT NULL, id TEXT NOT NULL,
    UNIQUE (userId, kind, id) ON CONFLICT REPLACE
  );
  CREATE INDEX IF NOT EXISTS changes_by_user ON changes (userId, position);
  CREATE TABLE IF NOT EXISTS change_log (id TEXT PRIMARY KEY);
`

/** A device that missed more gets a full snapshot instead. */
const MAX_CHANGES = 500

export type ChangeVerb = 'created' | 'updated' | 'deleted' | 'restored'

/** Identifies this change log. Cursors from a deleted database are thereby recognized as foreign. */
function logId({db, newId}: Pick<ServiceContext, 'db' | 'newId'>) {
  const row = db.prepare('SELECT id FROM change_log').get()
  if (row) return row.id as string
  const id = newId()
  db.prepare('INSERT INTO change_log VALUES (?)').run(id)
  return id
}

const cursorAt = (context: Pick<ServiceContext, 'db' | 'newId'>, position: number) =>
  `${logId(context)}.${position}`

export function getCurrentCursor(context: Pick<ServiceContext, 'db' | 'newId'>, userId: string) {
  const row = context.db
    .prepare('SELECT max(position) AS position FROM changes WHERE userId = ?')
    .get(userId)
  return cursorAt(context, (row?.position as number | null) ?? 0)
}

/** Keeps only the latest change of each record, since readers of the log want its current state. */
function logChange(
  {db}: Pick<ServiceContext, 'db'>,
  userId: string,
  {kind, id}: Pick<StoredRecord, 'kind' | 'id'>,
) {
  const {lastInsertRowid} = db
    .prepare('INSERT INTO changes (userId, kind, id) VALUES (?, ?, ?)')
    .run(userId, kind, id)
  return Number(lastInsertRowid)
}

/** Returns the event for devices. `record` is null if the user can't see it any more. */
function toSyncEvent(
  context: ServiceContext,
  changed: Pick<StoredRecord, 'kind' | 'id'>,
  verb: ChangeVerb,
  record: StoredRecord | null,
) {
  const kind = changed.kind as Exclude<StoredRecord['kind'], 'taskSeries' | 'eventSeries'>
  return {
    entityType: kind,
    entityId: changed.id,
    eventType: `${kind}.${record ? verb : 'deleted'}`,
    tombstone: record === null,
    payload: record ? createRecordSerializers(context)[kind](record) : {id: changed.id},
  }
}

/** Logs the change and pushes it to all devices of everybody who can or could see the record. */
export function publishChange(
  context: ServiceContext,
  record: StoredRecord,
  verb: ChangeVerb,
  previous?: StoredRecord,
) {
  const viewers = getUserIdsWithAccess(context.db, record)
  const formerViewers =
    previous && previous.workspaceId !== record.workspaceId
      ? getUserIdsWithAccess(context.db, previous).filter(userId => !viewers.includes(userId))
      : []
  const pushTo = (userIds: readonly string[], isGone: boolean) => {
    if (userIds.length === 0) return
    const change = isSeries(record.kind)
      ? undefined
      : toSyncEvent(context, record, verb, isGone ? null : record)
    for (const userId of userIds) {
      const cursor = cursorAt(context, logChange(context, userId, record))
      // Devices don't store series. A snapshot without lists makes them load the occurrences again.
      if (change) context.push([userId], 'sync:event', {...change, cursor})
      else context.push([userId], 'app:snapshot', {cursor})
    }
  }
  pushTo(viewers, record.deletedAt !== null)
  pushTo(formerViewers, true)
}

/** Returns the changes after the cursor, or undefined if the cursor is unknown or too old. */
export function getChangesSince(context: ServiceContext, cursor: unknown) {
  const {db, userId} = context
  const [log, position] = typeof cursor === 'string' ? cursor.split('.') : []
  if (log !== logId(context) || !/^\d{1,15}$/.test(position ?? '')) return undefined
  const rows = db
    .prepare(
      'SELECT position, kind, id FROM changes WHERE userId = ? AND position > ? ORDER BY position LIMIT ?',
    )
    .all(userId, Number(position), MAX_CHANGES + 1)
  if (rows.length > MAX_CHANGES) return undefined

  let hasSeries = false
  const changes = []
  for (const row of rows) {
    const changed = {kind: row.kind as StoredRecord['kind'], id: row.id as string}
    const record = findRecord(db, changed.kind, changed.id)
    if (isSeries(changed.kind)) hasSeries = true
    else {
      const isVisible = record?.deletedAt === null && hasPermission(context, 'see', record)
      changes.push({
        ...toSyncEvent(context, changed, 'updated', isVisible ? record : null),
        cursor: cursorAt(context, row.position as number),
      })
    }
  }
  return {changes, cursor: getCurrentCursor(context, userId), hasSeries}
}

/**
 * Pushes records to a user whose access to them has changed. Those that the user can't see any more are sent
 * as deleted.
 */
export function pushAccessChanges(
  context: ServiceContext,
  userId: string,
  records: readonly StoredRecord[],
) {
  const reader = {...context, userId}
  const changes = records.flatMap(record => {
    const cursor = cursorAt(context, logChange(context, userId, record))
    if (isSeries(record.kind)) return []
    const isGone = record.deletedAt !== null || !hasPermission(reader, 'see', record)
    return [{...toSyncEvent(reader, record, 'updated', isGone ? null : record), cursor}]
  })
  context.push([userId], 'app:snapshot', {changes, cursor: getCurrentCursor(context, userId)})
}
