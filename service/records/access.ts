/** Who can see and edit a record. */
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

export const getMemberIds = (db: DatabaseSync, workspaceId: string) =>
  db
    .prepare('SELECT userId FROM workspace_members WHERE workspaceId = ?')
    .all(workspaceId)
    .map(row => row.userId as string)

/** Returns the users with whom a single note is shared, in addition to the members of its workspace. */
export const getGuestIds = (db: DatabaseSync, noteId: string) =>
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

type RecordAccess = Pick<StoredRecord, 'kind' | 'id' | 'ownerId' | 'workspaceId'>

/** Returns all users who can see the record. */
export function getUserIdsWithAccess(
  db: DatabaseSync,
  {kind, id, ownerId, workspaceId}: RecordAccess,
) {
  const people = workspaceId === null ? [ownerId] : getMemberIds(db, workspaceId)
  return kind === 'note' ? [...new Set([...people, ...getGuestIds(db, id)])] : people
}

/**
 * Returns whether the record is the user's own or in one of their workspaces. Notes shared one by one don't
 * count.
 */
export const belongsTo = (
  {db, userId}: Pick<ServiceContext, 'db' | 'userId'>,
  {ownerId, workspaceId}: RecordAccess,
) =>
  workspaceId === null
    ? ownerId === userId
    : getWorkspaceRole(db, workspaceId, userId) !== undefined

/** Returns the user's role for the record. Viewers of a workspace can't edit their own notes in it either. */
export function getRecordRole(
  db: DatabaseSync,
  record: RecordAccess,
  userId: string,
): Role | undefined {
  const {kind, id, ownerId, workspaceId} = record
  if (!belongsTo({db, userId}, record))
    return kind === 'note' ? guestRole(db, id, userId) : undefined
  const role = workspaceId === null ? 'owner' : getWorkspaceRole(db, workspaceId, userId)
  if (kind !== 'note' || role === 'viewer') return role
  if (ownerId === userId) return 'owner'
  // The note may belong to another member, so the workspace's owner is only its admin.
  return role === 'owner' ? 'admin' : role
}

/** "restore" covers deleting and restoring. Guests of a note can do neither. */
export type Permission = 'see' | 'edit' | 'share' | 'restore'

/** Returns whether the user may do this with the record now. */
export function hasPermission(
  context: Pick<ServiceContext, 'db' | 'userId'>,
  permission: Permission,
  record: RecordAccess,
): boolean {
  const role = getRecordRole(context.db, record, context.userId)
  if (permission === 'see' || role === undefined) return role !== undefined
  if (permission === 'share') return role === 'owner' || role === 'admin'
  if (permission === 'edit') return role !== 'viewer'
  return record.kind === 'workspace'
    ? role === 'owner'
    : role !== 'viewer' && belongsTo(context, record)
}

export function requirePermission(
  context: ServiceContext,
  permission: Permission,
  record: RecordAccess,
) {
  if (hasPermission(context, permission, record)) return
  if (permission !== 'share' && getRecordRole(context.db, record, context.userId) === 'viewer')
    throw localizedError(context, 403, 'viewOnly')
  const needsOwner = permission === 'share' || record.kind === 'workspace'
  throw localizedError(context, 403, needsOwner ? 'ownerOnly' : 'noAccess')
}

/** Throws if the user can't add records to the workspace. */
export function requireEditableWorkspace(context: ServiceContext, workspaceId: string | null) {
  if (workspaceId === null) return
  const workspace = findRecord(context.db, 'workspace', workspaceId)
  if (!workspace || workspace.deletedAt !== null || !hasPermission(context, 'see', workspace)) {
    throw localizedError(context, 404, 'projectNotFound')
  }
  if (!hasPermission(context, 'edit', workspace)) throw localizedError(context, 403, 'viewOnly')
}

/**
 * Returns the workspace to store the record in. A write without `workspaceId` leaves the record where it is. Throws if
 * the move would take somebody else's record away from its owner.
 */
export function resolveWorkspaceId(
  context: ServiceContext,
  workspaceId: unknown,
  stored?: Pick<StoredRecord, 'workspaceId' | 'ownerId'>,
) {
  const {db, userId} = context
  const targetId =
    (workspaceId === undefined ? stored?.workspaceId : (workspaceId as string | null)) || null
  requireEditableWorkspace(context, targetId)
  const isOthersRecord = stored && stored.ownerId !== userId && stored.workspaceId !== targetId
  if (isOthersRecord && !(targetId && getWorkspaceRole(db, targetId, stored.ownerId)))
    throw localizedError(context, 403, 'creatorOnly')
  return targetId
}

export function requireReadableRecord(
  context: ServiceContext,
  kind: StoredRecord['kind'],
  id: string,
) {
  const record = findRecord(context.db, kind, id)
  if (!record || record.deletedAt !== null || !hasPermission(context, 'see', record)) {
    throw localizedError(context, 404, kind.endsWith('Series') ? 'seriesNotFound' : 'notFound')
  }
  return record
}

export function requireEditableRecord(
  context: ServiceContext,
  kind: StoredRecord['kind'],
  id: string,
) {
  const record = requireReadableRecord(context, kind, id)
  requirePermission(context, 'edit', record)
  return record
}

export function requireAiConsent(context: ServiceContext) {
  const user = context.db
    .prepare('SELECT aiProcessingEnabled FROM users WHERE id = ?')
    .get(context.userId)
  if (user?.aiProcessingEnabled !== 1) {
    throw localizedError(context, 403, 'aiConsentRequired')
  }
}
