/** Deletes an account or all of its data. Shared records stay with the other members. */
import {disconnectBot} from '../accounts/linking'
import type {RequestContext, ServiceModule} from '../types'
import {objectOrEmpty} from '../payload'
import {getGuestIds} from './access'
import {pushAccessChanges} from './changes'
import {removeMember} from './members'
import {localizedError} from './localizedErrors'
import {findRecord, listRecords, RECORD_KINDS} from './table'
import {failRunsOfDeletedAgents} from './taskRuns'
import {toIsoString} from './time'

/** Returns the remaining member with the highest role. */
function findNewOwner({db, userId}: RequestContext, workspaceId: string) {
  // Ranks the others as owner, admin, editor, then any other role. Ties go to whoever joined
  // first, then to the lower userId, so the choice is the same on each run.
  const newOwner = db
    .prepare(
      `SELECT userId FROM workspace_members WHERE workspaceId = ? AND userId <> ?
        ORDER BY CASE role WHEN 'owner' THEN 0 WHEN 'admin' THEN 1 WHEN 'editor' THEN 2 ELSE 3 END,
          joinedAt, userId`,
    )
    .get(workspaceId, userId)
  // Undefined means that nobody else is left, which makes leaveWorkspaces delete the workspace.
  return newOwner?.userId as string | undefined
}

/**
 * Promotes first and removes second, so that the workspace has an owner when removeMember runs. If
 * another owner already exists, findNewOwner ranks them first and the update changes nothing.
 */
function transferOwnership(context: RequestContext, workspaceId: string, newOwner: string) {
  const {db, userId} = context
  db.prepare(
    `UPDATE workspace_members SET role = 'owner' WHERE workspaceId = ? AND userId = ?`,
  ).run(workspaceId, newOwner)
  removeMember(context, workspaceId, userId)
}

/** Deletes workspaces without other members and hands over the shared ones. */
function leaveWorkspaces(context: RequestContext) {
  const {db, userId} = context
  // The list is read in full before the loop, which changes this same table.
  const projects = db
    .prepare('SELECT workspaceId FROM workspace_members WHERE userId = ?')
    .all(userId)
  for (const project of projects) {
    const workspaceId = project.workspaceId as string
    const newOwner = findNewOwner(context, workspaceId)
    if (newOwner !== undefined) {
      transferOwnership(context, workspaceId, newOwner)
      continue
    }
    // Table names can't be bound as parameters, so they come from this fixed list.
    for (const table of ['records', 'workspace_invites', 'removed_people', 'ai_agent_workspaces']) {
      db.prepare(`DELETE FROM ${table} WHERE workspaceId = ?`).run(workspaceId)
    }
  }
}

/**
 * Finds the guests of notes that are about to be deleted with their owner. The returned function notifies
 * them; call it after the deletion.
 */
function createDeletionNotifier(context: RequestContext) {
  const {db, userId, now} = context
  // Makes one pair for each guest of each note: a note with two guests gives two pairs. It has to
  // be read now, because the notes and their guest rows may be gone later.
  const shared = listRecords(db, userId, 'note').flatMap(note =>
    getGuestIds(db, note.id).map(guestId => ({note, guestId})),
  )
  return () => {
    const deletedAt = toIsoString(now())
    // A note that still exists after the deletion is not reported as deleted.
    for (const {note, guestId} of shared)
      if (guestId !== userId && !findRecord(db, 'note', note.id))
        pushAccessChanges(context, guestId, [{...note, deletedAt}])
  }
}

/** Deletes rows that refer to deleted records or accounts without a foreign key. */
function deleteOrphanedRows(context: RequestContext) {
  // Call this after the records are gone: the loop finds orphans by looking for parents that no
  // longer exist.
  const {db, userId} = context
  failRunsOfDeletedAgents(context)
  db.prepare('DELETE FROM answered_writes WHERE userId = ?').run(userId)
  for (const [table, column, kind] of [
    ['note_documents', 'noteId', 'note'],
    ['note_guests', 'noteId', 'note'],
    ['note_pages', 'noteId', 'note'],
    ['pm_assessments', 'workspaceId', 'workspace'],
    ['stranded_records', 'workspaceId', 'workspace'],
  ]) {
    db.prepare(
      `DELETE FROM ${table} WHERE ${column} NOT IN (SELECT id FROM records WHERE kind = ?)`,
    ).run(kind!)
  }
  // Images used in notes that now belong to others are kept.
  db.prepare(
    `DELETE FROM media WHERE ownerId = ?
      AND NOT EXISTS (SELECT 1 FROM records WHERE instr(fields, media.id))
      AND NOT EXISTS (SELECT 1 FROM users WHERE instr(avatarUrl, media.id))`,
  ).run(userId)
}

function requireConfirmation(context: RequestContext, confirmation: string) {
  // The text must match exactly. Both handlers check it before they read or delete anything.
  if (objectOrEmpty(context.request.body).confirmation !== confirmation) {
    throw localizedError(context, 400, 'invalid', 'confirmation')
  }
}

function deleteAccount(context: RequestContext) {
  const {db, userId, endConnections} = context
  requireConfirmation(context, 'DELETE_ACCOUNT')
  const notifyNoteGuests = createDeletionNotifier(context)
  leaveWorkspaces(context)
  // Closes the open connections of each session while the account's rows can still be read.
  for (const {id} of db.prepare('SELECT id FROM device_sessions WHERE userId = ?').all(userId)) {
    endConnections(id as string)
  }
  // The email is looked up in the user's row, so this must run before that row is deleted.
  // Afterwards the subquery would give NULL, which equals nothing, and the invites would stay.
  db.prepare(
    'DELETE FROM workspace_invites WHERE email = (SELECT email FROM users WHERE id = ?)',
  ).run(userId)
  // Tables that reference users with ON DELETE CASCADE, such as ai_agents and booking_links, lose
  // their rows here.
  db.prepare('DELETE FROM users WHERE id = ?').run(userId)
  deleteOrphanedRows(context)
  notifyNoteGuests()
}

/** The account itself, and the change log, from which other devices learn what was deleted. */
const KEPT_TABLES = [
  'changes',
  'device_sessions',
  'email_confirmations',
  'first_entry_choices',
  'onboarding_steps',
  'password_resets',
  'provider_starts',
  'sign_in_codes',
  'user_providers',
  'user_settings',
]

/**
 * The users row stays, so no cascade helps here, and the rows of each table have to be deleted
 * explicitly.
 */
function deleteData(context: RequestContext) {
  const {db, userId} = context
  requireConfirmation(context, 'DELETE_DATA')
  const notifyNoteGuests = createDeletionNotifier(context)
  // A snapshot from before the deletion. It supplies the entries that are pushed to the user's own
  // devices at the end.
  const records = RECORD_KINDS.flatMap(kind => listRecords(db, userId, kind))
  leaveWorkspaces(context)
  // Asks SQLite for each foreign key to users, with the column that holds it: ai_agents gives
  // ownerId, booking_links gives userId. A new table with such a key is therefore emptied too,
  // unless KEPT_TABLES names it.
  const tables = db
    .prepare(
      `SELECT tables.name, keys."from" AS owner
        FROM sqlite_schema AS tables, pragma_foreign_key_list(tables.name) AS keys
        WHERE tables.type = 'table' AND keys."table" = 'users'`,
    )
    .all()
  for (const {name, owner} of tables) {
    if (KEPT_TABLES.includes(name as string)) continue
    db.prepare(`DELETE FROM "${String(name)}" WHERE "${String(owner)}" = ?`).run(userId)
  }
  disconnectBot(context)
  deleteOrphanedRows(context)
  notifyNoteGuests()
  const deletedAt = toIsoString(context.now())
  // Comes after the loop, with one deletion time for all the records.
  pushAccessChanges(
    context,
    userId,
    records.map(record => ({...record, deletedAt})),
  )
}

export const accountDeletion: ServiceModule = {
  routes: [
    {method: 'DELETE', path: '/account', handle: deleteAccount},
    {method: 'DELETE', path: '/account/data', handle: deleteData},
  ],
}
