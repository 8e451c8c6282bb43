/** Presence in a shared note: who has it open, and where their cursor is. */
import {modifyAwarenessUpdate, Y} from '../../src/note-editor/page/sharedDocument'
import {validateCursor} from '../../src/note-editor/page/validateCursor'
import type {ServiceContext} from '../types'
import {decodeBase64, encodeBase64, objectOrEmpty, isObject, stringOrEmpty} from '../payload'
import {localizedError} from './localizedErrors'
import {personOf} from './recordSerializers'
import {MINUTE} from './time'

const LARGEST_UPDATE = 50_000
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
function registerPage(tools: ServiceContext, noteId: string, clientId: number) {
  const {db, now, userId} = tools
  const owner = getPageOwner(tools, noteId, clientId)
  if (owner === userId) return
  if (owner !== undefined) throw localizedError(tools, 403, 'noAccess')
  const recent = db
    .prepare(
      'SELECT count(*) AS count FROM note_pages WHERE noteId = ? AND userId = ? AND openedAt > ?',
    )
    .get(noteId, userId, now() - MINUTE)!
  if (Number(recent.count) >= MAX_NEW_PAGES) throw localizedError(tools, 429, 'tooOften')
  db.prepare('INSERT INTO note_pages VALUES (?, ?, ?, ?)').run(noteId, clientId, userId, now())
}

/**
 * Refuses new edits under the client ID of somebody else's page: that page may hold other edits with the same
 * clocks, made offline, and Yjs would ignore them. A document that the service has lost, and edits of unknown pages,
 * can be restored by any editor.
 */
export function requireOwnEdits(
  tools: ServiceContext,
  noteId: string,
  document: Y.Doc,
  update: Uint8Array,
) {
  if (document.store.clients.size === 0) return
  for (const [clientId, end] of Y.parseUpdateMeta(update).to) {
    if (end <= Y.getState(document.store, clientId)) continue
    const owner = getPageOwner(tools, noteId, clientId)
    if (owner !== undefined && owner !== tools.userId) throw localizedError(tools, 403, 'noAccess')
  }
}

/** An awareness update with one page begins like a state vector: the count, the client ID and its clock. */
function readClientId(update: Uint8Array) {
  const [clientId] = update[0] === 1 ? Y.decodeStateVector(update).keys() : []
  return clientId
}

/** Sets the sender's real name, and removes what other pages can't draw. */
export function sanitizePresence(tools: ServiceContext, noteId: string, update: string) {
  const person = personOf(tools.db, tools.userId)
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
    if (update.length <= LARGEST_UPDATE) {
      const bytes = decodeBase64(update)
      clientId = readClientId(bytes)
      sanitized = encodeBase64(modifyAwarenessUpdate(bytes, sanitizeState))
    }
  } catch {
    // Malformed: refused below.
  }
  if (clientId === undefined || !sanitized) throw localizedError(tools, 400, 'invalid', 'update')
  registerPage(tools, noteId, clientId)
  return sanitized
}
