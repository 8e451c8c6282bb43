/** Who sees a record and who may change it. */
import type {DatabaseSync} from 'node:sqlite'
import type {ServiceContext} from '../types'
import {localizedError} from './localizedErrors'
import {findRecord, type StoredRecord} from './table'

export type Role = 'owner' | 'admin' | 'editor' | 'viewer'

export function getWorkspaceRole(db: DatabaseSync, workspaceId: string, userId: string) {
  const row = db
    .prepare('SELECT role FROM workspace_members WHERE workspaceId = ? AND userId = ?')
    .get(workspaceId, userId)
  return row?.role as Role | undefined
}

export const memberIds = (db: DatabaseSync, workspaceId: string) =>
  db
    .prepare('SELECT userId FROM workspace_members WHERE workspaceId = ?')
    .all(workspaceId)
    .map(row => row.userId as string)

/** Those with whom a single note is shared, besides everybody in its project. */
export const guestIds = (db: DatabaseSync, noteId: string) =>
  db
    .prepare('SELECT userId FROM note_guests WHERE noteId = ? ORDER BY joinedAt, userId')
    .all(noteId)
    .map(row => row.userId as string)

function guestRole(db: DatabaseSync, noteId: string, userId: string) {
  const row = db
    .prepare('SELECT role FROM note_guests WHERE noteId = ? AND userId = ?')
    .get(noteId, userId)
  return row?.role as Role | undefined
}

type Place = Pick<StoredRecord, 'kind' | 'id' | 'ownerId' | 'workspaceId'>

/** Every account that sees what stands in this place. */
export function getUserIdsWithAccess(db: DatabaseSync, {kind, id, ownerId, workspaceId}: Place) {
  const people = workspaceId === null ? [ownerId] : memberIds(db, workspaceId)
  return kind === 'note' ? [...new Set([...people, ...guestIds(db, id)])] : people
}

/** Whether it's the account's own, or stands in one of its projects. */
export const belongsTo = (
  {db, userId}: Pick<ServiceContext, 'db' | 'userId'>,
  {ownerId, workspaceId}: Place,
) =>
  workspaceId === null
    ? ownerId === userId
    : getWorkspaceRole(db, workspaceId, userId) !== undefined

/** Whoever may only look at a project may only look at their own notes in it, too. */
export function getRecordRole(db: DatabaseSync, record: Place, userId: string): Role | undefined {
  const {kind, id, ownerId, workspaceId} = record
  if (!belongsTo({db, userId}, record))
    return kind === 'note' ? guestRole(db, id, userId) : undefined
  const role = workspaceId === null ? 'owner' : getWorkspaceRole(db, workspaceId, userId)
  if (kind !== 'note' || role === 'viewer') return role
  if (ownerId === userId) return 'owner'
  // The project is another's, and so may be the note.
  return role === 'owner' ? 'admin' : role
}

/** "restore" is deleting and bringing back: a guest of a note can do neither. */
export type Permission = 'see' | 'edit' | 'share' | 'restore'

/** What an account may do with a record now. Whatever shows, changes or tells of one asks here. */
export function hasPermission(
  tools: Pick<ServiceContext, 'db' | 'userId'>,
  right: Permission,
  record: Place,
): boolean {
  const role = getRecordRole(tools.db, record, tools.userId)
  if (right === 'see' || role === undefined) return role !== undefined
  if (right === 'share') return role === 'owner' || role === 'admin'
  if (right === 'edit') return role !== 'viewer'
  return record.kind === 'workspace'
    ? role === 'owner'
    : role !== 'viewer' && belongsTo(tools, record)
}

export function requirePermission(tools: ServiceContext, right: Permission, record: Place) {
  if (hasPermission(tools, right, record)) return
  if (right !== 'share' && getRecordRole(tools.db, record, tools.userId) === 'viewer')
    throw localizedError(tools, 403, 'viewOnly')
  const isOwners = right === 'share' || record.kind === 'workspace'
  throw localizedError(tools, 403, isOwners ? 'ownerOnly' : 'noAccess')
}

/** Refuses a project that the account isn't in, and one that it may only look at. */
export function requireEditableWorkspace(tools: ServiceContext, workspaceId: string | null) {
  if (workspaceId === null) return
  const workspace = findRecord(tools.db, 'workspace', workspaceId)
  if (!workspace || workspace.deletedAt !== null || !hasPermission(tools, 'see', workspace)) {
    throw localizedError(tools, 404, 'projectNotFound')
  }
  if (!hasPermission(tools, 'edit', workspace)) throw localizedError(tools, 403, 'viewOnly')
}

/** The project in which a write puts its record: the present one when it names none. */
export function resolveWorkspaceId(
  tools: ServiceContext,
  workspaceId: unknown,
  stored?: Pick<StoredRecord, 'workspaceId'>,
) {
  const place = workspaceId === undefined ? stored?.workspaceId : (workspaceId as string | null)
  requireEditableWorkspace(tools, place || null)
  return place || null
}

export function requireReadableRecord(
  tools: ServiceContext,
  kind: StoredRecord['kind'],
  id: string,
) {
  const record = findRecord(tools.db, kind, id)
  if (!record || record.deletedAt !== null || !hasPermission(tools, 'see', record)) {
    throw localizedError(tools, 404, kind.endsWith('Series') ? 'seriesNotFound' : 'notFound')
  }
  return record
}

export function requireEditableRecord(
  tools: ServiceContext,
  kind: StoredRecord['kind'],
  id: string,
) {
  const record = requireReadableRecord(tools, kind, id)
  requirePermission(tools, 'edit', record)
  return record
}

export function requireAiConsent(tools: ServiceContext) {
  const user = tools.db
    .prepare('SELECT aiProcessingEnabled FROM users WHERE id = ?')
    .get(tools.userId)
  if (user?.aiProcessingEnabled !== 1) {
    throw localizedError(tools, 403, 'aiConsentRequired')
  }
}
