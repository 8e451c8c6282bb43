/** Every confirmed write goes through here: it's stored, logged and told to all devices. */
import {logRecordActivity} from '../activity'
import type {Context, Tools} from '../types'
import {belongsTo, canSee, requireEditableWorkspace, roleIn} from './access'
import {announce, type ChangeVerb} from './changes'
import {refusal} from './refusals'
import {planReminders} from './reminderPlan'
import {childrenOf, deletedAlongWith, findRecord, putRecord, type StoredRecord} from './table'
import {isoOf} from './time'

/** Later than the version before, even within one millisecond: the app tells versions apart by it. */
const timeAfter = ({now}: Pick<Tools, 'now'>, previous?: string) =>
  isoOf(previous ? Math.max(now(), Date.parse(previous) + 1) : now())

function finishWrite(
  tools: Tools,
  record: StoredRecord,
  verb: ChangeVerb,
  previous?: StoredRecord,
) {
  putRecord(tools.db, record)
  announce(tools, record, verb, previous)
  logRecordActivity(tools, record, verb, previous)
  planReminders(tools, record)
}

type NewRecord = Pick<StoredRecord, 'kind' | 'id' | 'fields'> & Partial<StoredRecord>

export function createRecord(tools: Tools, record: NewRecord): StoredRecord {
  const now = timeAfter(tools)
  const created: StoredRecord = {
    ownerId: tools.userId,
    workspaceId: null,
    parentId: null,
    seriesId: null,
    occurrenceAt: null,
    createdAt: now,
    updatedAt: now,
    deletedAt: null,
    deletedWith: null,
    ...record,
  }
  finishWrite(tools, created, 'created')
  return created
}

export function updateRecord(
  tools: Tools,
  previous: StoredRecord,
  changes: Partial<StoredRecord>,
  verb: ChangeVerb = 'updated',
): StoredRecord {
  const updated = {
    ...previous,
    ...changes,
    updatedAt: timeAfter(tools, previous.updatedAt),
  }
  finishWrite(tools, updated, verb, previous)
  return updated
}

/** Subtasks go with their task, and come back with it. */
export function deleteRecord(
  tools: Tools,
  record: StoredRecord,
  deletedWith: string | null = null,
) {
  if (record.deletedAt !== null) return
  updateRecord(tools, record, {deletedAt: timeAfter(tools), deletedWith}, 'deleted')
  if (record.kind !== 'task') return
  for (const child of childrenOf(tools.db, record.id)) {
    deleteRecord(tools, child, deletedWith ?? record.id)
  }
}

export function restoreRecord(tools: Tools, record: StoredRecord) {
  const {db} = tools
  const workspace = record.workspaceId && findRecord(db, 'workspace', record.workspaceId)
  const parent = record.parentId && findRecord(db, 'task', record.parentId)
  const isProjectGone = workspace && workspace.id !== record.id && workspace.deletedAt !== null
  const place = {
    workspaceId: isProjectGone ? null : record.workspaceId,
    parentId: parent && parent.deletedAt === null ? parent.id : null,
  }
  const restored = updateRecord(
    tools,
    record,
    {...place, deletedAt: null, deletedWith: null},
    'restored',
  )
  for (const companion of deletedAlongWith(db, record.id)) {
    updateRecord(
      tools,
      companion,
      {
        deletedAt: null,
        deletedWith: null,
        ...(isProjectGone && {workspaceId: null}),
      },
      'restored',
    )
  }
  return restored
}

/**
 * The record that the app names, for a write that makes it or changes it; nothing when it's new. One that
 * was deleted comes back, because the writing device will show it from now on.
 */
export function takeUp(tools: Tools, kind: 'task' | 'note', id: string) {
  const stored = findRecord(tools.db, kind, id)
  if (!stored) return undefined
  if (!canSee(tools, stored)) throw refusal(tools, 403, 'noAccess')
  if (stored.deletedAt === null) {
    requireEditableWorkspace(tools, stored.workspaceId)
    return stored
  }
  // Of a deleted project, too, only those bring something back who could change it there.
  if (
    stored.workspaceId !== null &&
    roleIn(tools.db, stored.workspaceId, tools.userId) === 'viewer'
  )
    throw refusal(tools, 403, 'viewOnly')
  return restoreRecord(tools, stored)
}

/** What is gone already counts as deleted: the app repeats a delete until it succeeds. */
export function removeRecord(context: Context, kind: 'task' | 'note' | 'event') {
  const stored = findRecord(context.db, kind, context.params.id!)
  if (!stored || stored.deletedAt !== null || !canSee(context, stored)) return
  if (!belongsTo(context, stored)) throw refusal(context, 403, 'noAccess')
  requireEditableWorkspace(context, stored.workspaceId)
  deleteRecord(context, stored)
}
