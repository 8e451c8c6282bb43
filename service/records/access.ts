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

type Place = Pick<StoredRecord, 'ownerId' | 'workspaceId'>

/** Every account that sees what stands in this place. */
export const audienceOf = (db: DatabaseSync, {ownerId, workspaceId}: Place) =>
  workspaceId === null ? [ownerId] : memberIds(db, workspaceId)

export const canSee = ({db, userId}: Pick<Tools, 'db' | 'userId'>, place: Place) =>
  place.workspaceId === null
    ? place.ownerId === userId
    : roleIn(db, place.workspaceId, userId) !== undefined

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
