/** Notes that are shared one by one, with people who needn't be in any project. */
import type {ServiceModule, ServiceContext} from '../types'
import {getUserIdsWithAccess, type Role, getWorkspaceRole} from './access'
import {pushAccessChanges} from './changes'
import {localizedError} from './localizedErrors'
import {createSharing} from './sharing'
import type {StoredRecord} from './table'
import {isoOf} from './time'
import {updateRecord} from './write'

/** Whoever has the note open learns what they may do in it now. */
const tellAccess = (tools: ServiceContext, note: StoredRecord, userId: string) =>
  tools.push([userId], 'note:access-changed', {noteId: note.id})

function addGuest(tools: ServiceContext, note: StoredRecord, userId: string, role: Role) {
  tools.db
    .prepare(
      'INSERT OR IGNORE INTO note_guests (noteId, userId, role, joinedAt) VALUES (?, ?, ?, ?)',
    )
    .run(note.id, userId, role, isoOf(tools.now()))
  // The note shows who takes part.
  pushAccessChanges(tools, userId, [updateRecord(tools, note, {})])
  tellAccess(tools, note, userId)
}

/** Members of its project see the note in any case, in the role that they have there. */
function requireGuest(tools: ServiceContext, {workspaceId}: StoredRecord, userId: string) {
  if (workspaceId !== null && getWorkspaceRole(tools.db, workspaceId, userId))
    throw localizedError(tools, 409, 'sharedByProject')
}

function removeGuest(tools: ServiceContext, note: StoredRecord, userId: string) {
  requireGuest(tools, note, userId)
  tools.db.prepare('DELETE FROM note_guests WHERE noteId = ? AND userId = ?').run(note.id, userId)
  pushAccessChanges(tools, userId, [updateRecord(tools, note, {})])
  tellAccess(tools, note, userId)
}

function changeGuestRole(tools: ServiceContext, note: StoredRecord, userId: string, role: Role) {
  requireGuest(tools, note, userId)
  tools.db
    .prepare('UPDATE note_guests SET role = ? WHERE noteId = ? AND userId = ?')
    .run(role, note.id, userId)
  updateRecord(tools, note, {})
  tellAccess(tools, note, userId)
}

export const noteSharing: ServiceModule = createSharing({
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
