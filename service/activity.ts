/** The activity log: one entry for each thing that a user did. */
import type {ChangeVerb} from './records/changes'
import type {Fields, StoredRecord} from './records/table'
import {HOUR, toIsoString} from './records/time'
import type {RequestContext, ServiceModule, ServiceContext} from './types'
import {parseCount} from './payload'

interface NewActivity {
  /** Only the owner sees activity outside of workspaces. */
  ownerId: string
  workspaceId: string | null
  /** "task", "event", "note", "workspace", "onboardingStep", "callRecording". */
  entityType: string
  entityId: string
  /** For example "task.completed". */
  eventType: string
  payload: Fields
}

/** Repeated updates within this time replace the previous entry. */
const MERGE_UPDATES_MS = HOUR
const PAGE_SIZE = 50

export function logActivity({db, now, userId}: ServiceContext, activity: NewActivity) {
  const {ownerId, workspaceId, entityType, entityId, eventType, payload} = activity
  if (eventType.endsWith('.updated')) {
    db.prepare(
      'DELETE FROM activity WHERE entityId = ? AND eventType = ? AND actorUserId = ? AND createdAt > ?',
    ).run(entityId, eventType, userId, toIsoString(now() - MERGE_UPDATES_MS))
  }
  db.prepare(
    `INSERT INTO activity
      (ownerId, workspaceId, actorUserId, entityType, entityId, eventType, payload, createdAt)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    ownerId,
    workspaceId,
    userId,
    entityType,
    entityId,
    eventType,
    JSON.stringify(payload),
    toIsoString(now()),
  )
}

/** The log shows a series as a task or event. */
const entityTypes: Record<StoredRecord['kind'], string> = {
  task: 'task',
  taskSeries: 'task',
  event: 'event',
  eventSeries: 'event',
  note: 'note',
  workspace: 'workspace',
}

function getActivityEvents(
  record: StoredRecord,
  verb: ChangeVerb,
  previous: StoredRecord | undefined,
) {
  const type = entityTypes[record.kind]
  // Records deleted or restored with their workspace, parent task or series have no entries of their own.
  if (verb === 'restored' || record.deletedWith !== null) return []
  if (type === 'workspace' && verb !== 'updated') return []
  // An occurrence's record is created only to store a change to it.
  if (verb === 'created') return record.seriesId === null ? ['created'] : []
  if (verb === 'deleted' || !previous) return [verb]

  const {fields, workspaceId} = record
  const hasChanged = (...names: string[]) =>
    names.some(name => JSON.stringify(fields[name]) !== JSON.stringify(previous.fields[name]))
  const events: Record<string, Record<string, boolean>> = {
    task: {
      completed: Boolean(fields.completedAt) && !previous.fields.completedAt,
      reopened: !fields.completedAt && Boolean(previous.fields.completedAt),
      assigned: Boolean(fields.assigneeId) && hasChanged('assigneeId'),
      deadline_changed: hasChanged('deadline'),
    },
    event: {updated: hasChanged('title', 'description', 'location', 'url', 'date', 'start', 'end')},
    note: {
      updated: hasChanged('title', 'text', 'content', 'summary'),
      moved: workspaceId !== previous.workspaceId,
      pinned: Boolean(fields.pinned) && !previous.fields.pinned,
    },
    workspace: {updated: hasChanged(...Object.keys(fields))},
  }
  return Object.entries(events[type]!).flatMap(([name, happened]) => (happened ? [name] : []))
}

/** Logs what a write did. Changes that the service makes by itself aren't logged. */
export function logRecordActivity(
  context: ServiceContext,
  record: StoredRecord,
  verb: ChangeVerb,
  previous?: StoredRecord,
) {
  if (context.userId === '') return
  const {title, name, assigneeId = null, completedAt = null} = record.fields
  for (const event of getActivityEvents(record, verb, previous)) {
    const isCreatedOrUpdated = event === 'created' || event === 'updated'
    const isCall = record.kind === 'note' && record.fields.kind === 'call'
    const entityType = isCall && isCreatedOrUpdated ? 'callRecording' : entityTypes[record.kind]
    logActivity(context, {
      ownerId: record.ownerId,
      workspaceId: record.workspaceId,
      entityType,
      entityId: record.id,
      eventType: `${entityType}.${event}`,
      payload: {title: title ?? name, assigneeId, completedAt},
    })
  }
}

/** Returns a page of entries, newest first, starting after the `before` cursor. */
function listActivity({db, userId, request}: RequestContext, workspaceId?: string) {
  const limit = parseCount(request.query.get('limit'), PAGE_SIZE)
  const [, before = '9999', position = '0'] =
    /^(.+)~(\d{1,15})$/.exec(request.query.get('before') ?? '') ?? []
  const rows = db
    .prepare(
      `SELECT position, activity.workspaceId, json_extract(records.fields, '$.name') AS workspaceName,
          actorUserId, entityType, entityId, eventType, payload, activity.createdAt FROM activity
        LEFT JOIN records ON records.kind = 'workspace' AND records.id = activity.workspaceId
        WHERE (activity.createdAt, position) < (:before, :position)
          AND (:workspaceId IS NULL OR activity.workspaceId = :workspaceId)
          AND ((activity.workspaceId IS NULL AND activity.ownerId = :userId) OR activity.workspaceId IN
            (SELECT workspaceId FROM workspace_members WHERE userId = :userId))
        ORDER BY activity.createdAt DESC, position DESC LIMIT :limit`,
    )
    .all({
      before,
      position: Number(position),
      workspaceId: workspaceId ?? null,
      userId,
      limit: limit + 1,
    })
  const items = rows.slice(0, limit).map(({position: id, payload, ...row}) => ({
    id: String(id),
    ...row,
    payload: JSON.parse(payload as string) as Fields,
  }))
  const last = rows[limit - 1]
  return {
    items,
    nextCursor: rows.length > limit ? `${String(last?.createdAt)}~${String(last?.position)}` : null,
  }
}

export const activity: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS activity (
      position INTEGER PRIMARY KEY AUTOINCREMENT,
      ownerId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      workspaceId TEXT, actorUserId TEXT NOT NULL,
      entityType TEXT NOT NULL, entityId TEXT NOT NULL, eventType TEXT NOT NULL,
      payload TEXT NOT NULL, createdAt TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS activity_by_time ON activity (createdAt, position);
    CREATE INDEX IF NOT EXISTS activity_by_entity ON activity (entityId, eventType);
  `,
  routes: [
    {method: 'GET', path: '/activity', handle: context => listActivity(context)},
    {
      method: 'GET',
      path: '/workspaces/:id/activity',
      handle: context => listActivity(context, context.params.id!),
    },
  ],
}
