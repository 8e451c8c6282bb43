/** Presence in a shared note: who has it open, and where their cursor is. */
import {modifyAwarenessUpdate, Y} from '../../src/note-editor/page/sharedDocument'
import {validateCursor} from '../../src/note-editor/page/validateCursor'
import type {ServiceContext} from '../types'
import {decodeBase64, encodeBase64, objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {localizedError} from './localizedErrors'
import {findPerson} from './recordSerializers'
import {MINUTE} from './time'

const MAX_UPDATE_LENGTH = 50_000
/** How many pages an account may open in one note within a minute. Every other page draws a cursor for each. */
const MAX_NEW_PAGES = 20

export const notePagesSchema = `
  /* Which account each editor page belongs to. Yjs tells writers apart by the page's client ID alone. */
  CREATE TABLE IF NOT EXISTS note_pages (
    noteId TEXT NOT NULL, clientId INTEGER NOT NULL,
    userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE, openedAt INTEGER NOT NULL,
    PRIMARY KEY (noteId, clientId)
  ) WITHOUT ROWID;
`

function getPageOwner({db}: Pick<ServiceContext, 'db'>, noteId: string, clientId: number) {
  const row = db
    .prepare('SELECT userId FROM note_pages WHERE noteId = ? AND clientId = ?')
    .get(noteId, clientId)
  return row?.userId as string | undefined
}

/** Pages send their presence before their first edit, so the first account to use a client ID is its owner. */
function registerPage(context: ServiceContext, noteId: string, clientId: number) {
  const {db, now, userId} = context
  const owner = getPageOwner(context, noteId, clientId)
  if (owner === userId) return
  if (owner !== undefined) throw localizedError(context, 403, 'noAccess')
  const recent = db
    .prepare(
      'SELECT count(*) AS count FROM note_pages WHERE noteId = ? AND userId = ? AND openedAt > ?',
    )
    .get(noteId, userId, now() - MINUTE)!
  if (Number(recent.count) >= MAX_NEW_PAGES) throw localizedError(context, 429, 'tooOften')
  db.prepare('INSERT INTO note_pages VALUES (?, ?, ?, ?)').run(noteId, clientId, userId, now())
}

/**
 * Refuses new edits under the client ID of somebody else's page: that page may hold other edits with the same
 * clocks, made offline, and Yjs would ignore them. A document that the service has lost, and edits of unknown pages,
 * can be restored by any editor.
 */
export function requireOwnEdits(
  context: ServiceContext,
  noteId: string,
  document: Y.Doc,
  update: Uint8Array,
) {
  if (document.store.clients.size === 0) return
  for (const [clientId, end] of Y.parseUpdateMeta(update).to) {
    if (end <= Y.getState(document.store, clientId)) continue
    const owner = getPageOwner(context, noteId, clientId)
    if (owner !== undefined && owner !== context.userId)
      throw localizedError(context, 403, 'noAccess')
  }
}

/** An awareness update with one page begins like a state vector: the count, the client ID and its clock. */
function readClientId(update: Uint8Array) {
  const [clientId] = update[0] === 1 ? Y.decodeStateVector(update).keys() : []
  return clientId
}

/** Sets the sender's real name, and removes what other pages can't draw. */
export function sanitizePresence(context: ServiceContext, noteId: string, update: string) {
  const person = findPerson(context.db, context.userId)
  const sanitizeState = (state: unknown) =>
    isObject(state)
      ? {
          user: {...person, color: stringOrEmpty(objectOrEmpty(state.user).color)},
          cursor: validateCursor(state.cursor),
        }
      : null
  let clientId: number | undefined
  let sanitized = ''
  try {
    if (update.length <= MAX_UPDATE_LENGTH) {
      const bytes = decodeBase64(update)
      clientId = readClientId(bytes)
      sanitized = encodeBase64(modifyAwarenessUpdate(bytes, sanitizeState))
    }
  } catch {
    // Malformed: refused below.
  }
  if (clientId === undefined || !sanitized) throw localizedError(context, 400, 'invalid', 'update')
  registerPage(context, noteId, clientId)
  return sanitized
}
