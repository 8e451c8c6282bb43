/** Who sees a record and who may change it. */
import type {DatabaseSync} from 'node:sqlite'
import type {Tools} from '../types'
import {refusal} from './refusals'
import {findRecord, type StoredRecord} from './table'

export type Role = 'owner' | 'admin' | 'editor' | 'viewer'

export function roleIn(db: DatabaseSync, workspaceId: string, userId: string) {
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
export function audienceOf(db: DatabaseSync, {kind, id, ownerId, workspaceId}: Place) {
  const people = workspaceId === null ? [ownerId] : memberIds(db, workspaceId)
  return kind === 'note' ? [...new Set([...people, ...guestIds(db, id)])] : people
}

/** Whether it's the account's own, or stands in one of its projects. */
export const belongsTo = (
  {db, userId}: Pick<Tools, 'db' | 'userId'>,
  {ownerId, workspaceId}: Place,
) => (workspaceId === null ? ownerId === userId : roleIn(db, workspaceId, userId) !== undefined)

export const canSee = (tools: Pick<Tools, 'db' | 'userId'>, place: Place) =>
  belongsTo(tools, place) ||
  (place.kind === 'note' && guestRole(tools.db, place.id, tools.userId) !== undefined)

export function noteRole(db: DatabaseSync, note: Place, userId: string): Role | undefined {
  if (!belongsTo({db, userId}, note)) return guestRole(db, note.id, userId)
  if (note.ownerId === userId) return 'owner'
  const role = roleIn(db, note.workspaceId!, userId)
  // The project is another's, and so may be the note.
  return role === 'owner' ? 'admin' : role
}

/** Refuses a project that the account isn't in, and one that it may only look at. */
export function requireEditableWorkspace(tools: Tools, workspaceId: string | null) {
  if (workspaceId === null) return
  const role = roleIn(tools.db, workspaceId, tools.userId)
  if (!role || findRecord(tools.db, 'workspace', workspaceId)?.deletedAt !== null) {
    throw refusal(tools, 404, 'projectNotFound')
  }
  if (role === 'viewer') throw refusal(tools, 403, 'viewOnly')
}

/** The project in which a write puts its record: the present one when it names none. */
export function placeOf(
  tools: Tools,
  workspaceId: unknown,
  stored?: Pick<StoredRecord, 'workspaceId'>,
) {
  const place = workspaceId === undefined ? stored?.workspaceId : (workspaceId as string | null)
  requireEditableWorkspace(tools, place || null)
  return place || null
}

export function readable(tools: Tools, kind: StoredRecord['kind'], id: string) {
  const record = findRecord(tools.db, kind, id)
  if (!record || record.deletedAt !== null || !canSee(tools, record)) {
    throw refusal(tools, 404, kind.endsWith('Series') ? 'seriesNotFound' : 'notFound')
  }
  return record
}

export function editable(tools: Tools, kind: StoredRecord['kind'], id: string) {
  const record = readable(tools, kind, id)
  requireEditableWorkspace(tools, record.workspaceId)
  return record
}

export function requireAiConsent(tools: Tools) {
  const user = tools.db
    .prepare('SELECT aiProcessingEnabled FROM users WHERE id = ?')
    .get(tools.userId)
  if (user?.aiProcessingEnabled !== 1) {
    throw refusal(tools, 403, 'aiConsentRequired')
  }
}
