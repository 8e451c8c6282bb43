/** The table of all records. Permissions, trash and synchronization work the same for every kind. */
import type {DatabaseSync} from 'node:sqlite'

export type RecordKind = 'task' | 'note' | 'event' | 'workspace'
export type SeriesKind = 'taskSeries' | 'eventSeries'

export const RECORD_KINDS: readonly (RecordKind | SeriesKind)[] = [
  'workspace',
  'task',
  'taskSeries',
  'event',
  'eventSeries',
  'note',
]

export type Fields = Record<string, unknown>

export interface StoredRecord {
  kind: RecordKind | SeriesKind
  id: string
  ownerId: string
  /** The workspace whose members see the record. A workspace contains its own ID. */
  workspaceId: string | null
  parentId: string | null
  seriesId: string | null
  occurrenceAt: string | null
  createdAt: string
  updatedAt: string
  deletedAt: string | null
  /** The record with which this one was deleted, such as its workspace or parent task. */
  deletedWith: string | null
  fields: Fields
}

export const recordsSchema = `
  CREATE TABLE IF NOT EXISTS records (
    kind TEXT NOT NULL, id TEXT NOT NULL,
    ownerId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    workspaceId TEXT, parentId TEXT, seriesId TEXT, occurrenceAt TEXT,
    createdAt TEXT NOT NULL, updatedAt TEXT NOT NULL,
    deletedAt TEXT, deletedWith TEXT, fields TEXT NOT NULL,
    PRIMARY KEY (kind, id)
  );
  CREATE INDEX IF NOT EXISTS records_by_owner ON records (ownerId, kind);
  CREATE INDEX IF NOT EXISTS records_by_workspace ON records (workspaceId, kind);
  CREATE INDEX IF NOT EXISTS records_by_parent ON records (parentId) WHERE parentId IS NOT NULL;
  CREATE INDEX IF NOT EXISTS records_by_deletion ON records (deletedWith) WHERE deletedWith IS NOT NULL;
  CREATE UNIQUE INDEX IF NOT EXISTS records_by_occurrence ON records (seriesId, occurrenceAt)
    WHERE seriesId IS NOT NULL;
  CREATE TABLE IF NOT EXISTS workspace_members (
    workspaceId TEXT NOT NULL, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    role TEXT NOT NULL, joinedAt TEXT NOT NULL,
    PRIMARY KEY (workspaceId, userId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS workspace_members_by_user ON workspace_members (userId);
  CREATE TABLE IF NOT EXISTS note_guests (
    noteId TEXT NOT NULL, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
    role TEXT NOT NULL, joinedAt TEXT NOT NULL,
    PRIMARY KEY (noteId, userId)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS note_guests_by_user ON note_guests (userId);
`

const fromRow = (row: Record<string, unknown>): StoredRecord => ({
  ...(row as unknown as StoredRecord),
  fields: JSON.parse(row.fields as string) as Fields,
})

/** Returns the record with this ID, also if it is deleted. */
export function findRecord(db: DatabaseSync, kind: StoredRecord['kind'], id: string) {
  const row = db.prepare('SELECT * FROM records WHERE kind = ? AND id = ?').get(kind, id)
  return row && fromRow(row)
}

export function findOccurrence(db: DatabaseSync, seriesId: string, occurrenceAt: string) {
  const row = db
    .prepare('SELECT * FROM records WHERE seriesId = ? AND occurrenceAt = ?')
    .get(seriesId, occurrenceAt)
  return row && fromRow(row)
}

/** Also returns deleted records, so that deleted occurrences aren't generated again. */
export const findOccurrenceRecords = (db: DatabaseSync, seriesId: string) =>
  db.prepare('SELECT * FROM records WHERE seriesId = ?').all(seriesId).map(fromRow)

/** Returns the subtasks, except those that were moved to where the task's owner can't see them. */
export const findSubtasks = (db: DatabaseSync, {id, ownerId}: StoredRecord) =>
  db
    .prepare(
      `SELECT * FROM records WHERE parentId = :id AND kind = 'task' AND (ownerId = :ownerId
        OR workspaceId IN (SELECT workspaceId FROM workspace_members WHERE userId = :ownerId))`,
    )
    .all({id, ownerId})
    .map(fromRow)

export const isSeries = (kind: StoredRecord['kind']) =>
  kind === 'taskSeries' || kind === 'eventSeries'

/**
 * Returns the total size of the records in this record's workspace, or of its owner's records outside of workspaces.
 * Series and other records are counted separately.
 */
export function getStorageUsed(db: DatabaseSync, record: StoredRecord) {
  const {kind, ownerId, workspaceId} = record
  const sum = `SELECT coalesce(sum(octet_length(fields)), 0) AS size FROM records
    WHERE deletedAt IS NULL AND (kind IN ('taskSeries', 'eventSeries')) = ? AND`
  const ofSeries = Number(isSeries(kind))
  const row =
    workspaceId === null
      ? db.prepare(`${sum} ownerId = ? AND workspaceId IS NULL`).get(ofSeries, ownerId)
      : db.prepare(`${sum} workspaceId = ?`).get(ofSeries, workspaceId)
  return Number(row!.size)
}

export const listWorkspaceRecords = (db: DatabaseSync, workspaceId: string) =>
  db
    .prepare('SELECT * FROM records WHERE workspaceId = ? AND deletedAt IS NULL')
    .all(workspaceId)
    .map(fromRow)

/** Related tables refer to records by ID only, so IDs must be unique across kinds. */
export const isIdOfOtherKind = (db: DatabaseSync, kind: StoredRecord['kind'], id: string) =>
  RECORD_KINDS.some(other => other !== kind && findRecord(db, other, id) !== undefined)

/**
 * Maps a kind to the kind of records that are deleted with it: subtasks or occurrences. Deleting a workspace deletes
 * its records of every kind.
 */
const CASCADE_DELETED_KINDS: Partial<Record<StoredRecord['kind'], RecordKind>> = {
  task: 'task',
  taskSeries: 'task',
  eventSeries: 'event',
}

export function findCascadeDeletedRecords(
  db: DatabaseSync,
  {kind, id}: Pick<StoredRecord, 'kind' | 'id'>,
) {
  const found = db.prepare('SELECT * FROM records WHERE deletedWith = ?').all(id).map(fromRow)
  return found.filter(
    companion => kind === 'workspace' || companion.kind === CASCADE_DELETED_KINDS[kind],
  )
}

/**
 * Selects the user's own records outside of workspaces, all records of their workspaces, and notes shared
 * with them.
 */
const visible = `
  SELECT *, rowid AS place FROM records WHERE ownerId = :userId AND kind = :kind AND workspaceId IS NULL
  UNION ALL
  SELECT *, rowid AS place FROM records WHERE kind = :kind
    AND workspaceId IN (SELECT workspaceId FROM workspace_members WHERE userId = :userId)
  UNION ALL
  SELECT *, rowid AS place FROM records WHERE kind = :kind AND kind = 'note'
    AND id IN (SELECT noteId FROM note_guests WHERE userId = :userId)
    AND coalesce(workspaceId, '') NOT IN
      (SELECT workspaceId FROM workspace_members WHERE userId = :userId)
`

export const listRecords = (db: DatabaseSync, userId: string, kind: StoredRecord['kind']) =>
  db
    .prepare(`SELECT * FROM (${visible}) WHERE deletedAt IS NULL ORDER BY createdAt, place`)
    .all({userId, kind})
    .map(fromRow)

/** Returns deleted records, except those deleted together with another record. */
export const listDeleted = (db: DatabaseSync, userId: string, kind: StoredRecord['kind']) =>
  db
    .prepare(
      `SELECT * FROM (${visible}) WHERE deletedAt IS NOT NULL AND deletedWith IS NULL
        ORDER BY deletedAt DESC`,
    )
    .all({userId, kind})
    .map(fromRow)

export function putRecord(db: DatabaseSync, record: StoredRecord) {
  db.prepare(
    `INSERT INTO records
      (kind, id, ownerId, workspaceId, parentId, seriesId, occurrenceAt, createdAt, updatedAt,
        deletedAt, deletedWith, fields)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
      ON CONFLICT (kind, id) DO UPDATE SET
        workspaceId = excluded.workspaceId, parentId = excluded.parentId,
        updatedAt = excluded.updatedAt, deletedAt = excluded.deletedAt,
        deletedWith = excluded.deletedWith, fields = excluded.fields`,
  ).run(
    record.kind,
    record.id,
    record.ownerId,
    record.workspaceId,
    record.parentId,
    record.seriesId,
    record.occurrenceAt,
    record.createdAt,
    record.updatedAt,
    record.deletedAt,
    record.deletedWith,
    JSON.stringify(record.fields),
  )
}
