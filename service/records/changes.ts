/** What changed for whom, in order, so that a device that was away gets exactly what it missed. */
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

/** A device that missed more than this is better off with whole lists. */
const CHANGES_SENT_AT_MOST = 500

export type ChangeVerb = 'created' | 'updated' | 'deleted' | 'restored'

/** Names this log, so that a cursor from a database that no longer exists isn't taken for one of ours. */
function logId({db, newId}: Pick<ServiceContext, 'db' | 'newId'>) {
  const row = db.prepare('SELECT id FROM change_log').get()
  if (row) return row.id as string
  const id = newId()
  db.prepare('INSERT INTO change_log VALUES (?)').run(id)
  return id
}

const cursorAt = (tools: Pick<ServiceContext, 'db' | 'newId'>, position: number) =>
  `${logId(tools)}.${position}`

export function cursorOf(tools: Pick<ServiceContext, 'db' | 'newId'>, userId: string) {
  const row = tools.db
    .prepare('SELECT max(position) AS position FROM changes WHERE userId = ?')
    .get(userId)
  return cursorAt(tools, (row?.position as number | null) ?? 0)
}

/** Only a record's latest change is kept: who reads the log wants its present state. */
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

/** `record` is what there is to see; null where nothing is, any more. */
function toSyncEvent(
  tools: ServiceContext,
  named: Pick<StoredRecord, 'kind' | 'id'>,
  verb: ChangeVerb,
  record: StoredRecord | null,
) {
  const kind = named.kind as Exclude<StoredRecord['kind'], 'taskSeries' | 'eventSeries'>
  return {
    entityType: kind,
    entityId: named.id,
    eventType: `${kind}.${record ? verb : 'deleted'}`,
    tombstone: record === null,
    payload: record ? createRecordSerializers(tools)[kind](record) : {id: named.id},
  }
}

/** Tells everybody who saw the record before or sees it now, on all their devices. */
export function publishChange(
  tools: ServiceContext,
  record: StoredRecord,
  verb: ChangeVerb,
  previous?: StoredRecord,
) {
  const viewers = getUserIdsWithAccess(tools.db, record)
  const formerViewers =
    previous && previous.workspaceId !== record.workspaceId
      ? getUserIdsWithAccess(tools.db, previous).filter(userId => !viewers.includes(userId))
      : []
  const tell = (userIds: readonly string[], isGone: boolean) => {
    if (userIds.length === 0) return
    const change = isSeries(record.kind)
      ? undefined
      : toSyncEvent(tools, record, verb, isGone ? null : record)
    for (const userId of userIds) {
      const cursor = cursorAt(tools, logChange(tools, userId, record))
      // A series has no record on a device. A snapshot without lists makes it read the occurrences again.
      if (change) tools.push([userId], 'sync:event', {...change, cursor})
      else tools.push([userId], 'app:snapshot', {cursor})
    }
  }
  tell(viewers, record.deletedAt !== null)
  tell(formerViewers, true)
}

/** The changes after the cursor, or nothing when it's unknown or lies too far back. */
export function changesSince(tools: ServiceContext, cursor: unknown) {
  const {db, userId} = tools
  const [log, position] = typeof cursor === 'string' ? cursor.split('.') : []
  if (log !== logId(tools) || !/^\d{1,15}$/.test(position ?? '')) return undefined
  const rows = db
    .prepare(
      'SELECT position, kind, id FROM changes WHERE userId = ? AND position > ? ORDER BY position LIMIT ?',
    )
    .all(userId, Number(position), CHANGES_SENT_AT_MOST + 1)
  if (rows.length > CHANGES_SENT_AT_MOST) return undefined

  let hasSeries = false
  const changes = []
  for (const row of rows) {
    const named = {kind: row.kind as StoredRecord['kind'], id: row.id as string}
    const record = findRecord(db, named.kind, named.id)
    if (isSeries(named.kind)) hasSeries = true
    else {
      const isThere = record?.deletedAt === null && hasPermission(tools, 'see', record)
      changes.push({
        ...toSyncEvent(tools, named, 'updated', isThere ? record : null),
        cursor: cursorAt(tools, row.position as number),
      })
    }
  }
  return {changes, cursor: cursorOf(tools, userId), hasSeries}
}

/** Hands an account the records that it has just come to see, and takes back those that it no longer sees. */
export function pushAccessChanges(
  tools: ServiceContext,
  userId: string,
  records: readonly StoredRecord[],
) {
  const reader = {...tools, userId}
  const changes = records.flatMap(record => {
    const cursor = cursorAt(tools, logChange(tools, userId, record))
    if (isSeries(record.kind)) return []
    const isGone = record.deletedAt !== null || !hasPermission(reader, 'see', record)
    return [{...toSyncEvent(reader, record, 'updated', isGone ? null : record), cursor}]
  })
  tools.push([userId], 'app:snapshot', {changes, cursor: cursorOf(tools, userId)})
}
