/** Notes shared one by one, also with people outside of the note's workspace. */
import type {ServiceModule, ServiceContext} from '../types'
import {getUserIdsWithAccess, type Role, getWorkspaceRole} from './access'
import {pushAccessChanges} from './changes'
import {localizedError} from './localizedErrors'
import {createSharingRoutes} from './sharing'
import type {StoredRecord} from './table'
import {toIsoString} from './time'
import {updateRecord} from './write'

/** Tells an open editor page to check its access again. */
const notifyAccessChange = (context: ServiceContext, note: StoredRecord, userId: string) =>
  context.push([userId], 'note:access-changed', {noteId: note.id})

function addGuest(context: ServiceContext, note: StoredRecord, userId: string, role: Role) {
  context.db
    .prepare(
      'INSERT OR IGNORE INTO note_guests (noteId, userId, role, joinedAt) VALUES (?, ?, ?, ?)',
    )
    .run(note.id, userId, role, toIsoString(context.now()))
  // The record changes because it lists its collaborators.
  pushAccessChanges(context, userId, [updateRecord(context, note, {})])
  notifyAccessChange(context, note, userId)
}

/** Throws for members of the note's workspace, whose access is set there. */
function requireGuest(context: ServiceContext, {workspaceId}: StoredRecord, userId: string) {
  if (workspaceId !== null && getWorkspaceRole(context.db, workspaceId, userId))
    throw localizedError(context, 409, 'sharedByProject')
}

function removeGuest(context: ServiceContext, note: StoredRecord, userId: string) {
  requireGuest(context, note, userId)
  context.db.prepare('DELETE FROM note_guests WHERE noteId = ? AND userId = ?').run(note.id, userId)
  pushAccessChanges(context, userId, [updateRecord(context, note, {})])
  notifyAccessChange(context, note, userId)
}

function changeGuestRole(context: ServiceContext, note: StoredRecord, userId: string, role: Role) {
  requireGuest(context, note, userId)
  context.db
    .prepare('UPDATE note_guests SET role = ? WHERE noteId = ? AND userId = ?')
    .run(role, note.id, userId)
  updateRecord(context, note, {})
  notifyAccessChange(context, note, userId)
}

export const noteSharing: ServiceModule = createSharingRoutes({
  kind: 'note',
  base: '/note-sharing',
  people: 'collaborators',
  notFound: 'notFound',
  list: ({db}, note) => [
    note.ownerId,
    ...getUserIdsWithAccess(db, note).filter(userId => userId !== note.ownerId),
  ],
  add: addGuest,
  remove: removeGuest,
  changeRole: changeGuestRole,
  mails: {
    ru: title => ({
      subject: `Вас пригласили в заметку «${title}»`,
      text: 'Откройте ссылку, чтобы присоединиться:',
    }),
    en: title => ({
      subject: `You are invited to the note “${title}”`,
      text: 'Open this link to join:',
    }),
    es: title => ({
      subject: `Te han invitado a la nota «${title}»`,
      text: 'Abre este enlace para unirte:',
    }),
  },
})
