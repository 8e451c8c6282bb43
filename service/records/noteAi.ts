/** AI features of a note: organizing, extracting tasks, research and questions. */
import type {NoteContent} from '../../src/data/types'
import type {RequestContext, ServiceModule} from '../types'
import {objectOrEmpty, stringOrEmpty} from '../payload'
import {requireReadableRecord, requireAiConsent, requirePermission} from './access'
import {
  answerFromNote,
  createSampleResearchCards,
  findTasks,
  isDocument,
  organizeContent,
} from './noteAiSample'
import {flushDocumentToRecord} from './noteCollaboration'
import {localizedError} from './localizedErrors'
import {addDays, toIsoString, instantToLocalDate, getStartOfDay} from './time'

function openNote(context: RequestContext, noteId: string) {
  requireAiConsent(context)
  flushDocumentToRecord(context, noteId)
  const note = requireReadableRecord(context, 'note', noteId)
  const {content, title} = note.fields
  const document: NoteContent = isDocument(content) ? content : {type: 'doc', content: []}
  return {note, title: stringOrEmpty(title), document}
}

const openRequestedNote = (context: RequestContext) =>
  openNote(context, stringOrEmpty(objectOrEmpty(context.request.body).noteId))

function organizeNote(context: RequestContext) {
  const {note, title, document} = openRequestedNote(context)
  requirePermission(context, 'edit', note)
  return {noteId: note.id, title, summary: null, content: organizeContent(document, context.locale)}
}

function extractTasks(context: RequestContext) {
  const {now, timeZone, locale, params} = context
  const {document} = openNote(context, params.id!)
  const tomorrow = toIsoString(
    getStartOfDay(timeZone, addDays(instantToLocalDate(timeZone, now()), 1)),
  )
  return {taskDrafts: findTasks(document, locale, tomorrow)}
}

function research(context: RequestContext) {
  const {title, document} = openRequestedNote(context)
  return {researchCards: createSampleResearchCards(title, document, context.locale), webSources: []}
}

function listMessages(context: RequestContext) {
  const {db, userId, params} = context
  const note = requireReadableRecord(context, 'note', params.id!)
  return {
    messages: db
      .prepare(
        `SELECT id, role, text AS content, createdAt FROM note_chat_messages
          WHERE noteId = ? AND userId = ? ORDER BY position`,
      )
      .all(note.id, userId),
    sessionId: `note:${note.id}`,
  }
}

function ask(context: RequestContext) {
  const {db, userId, params, newId, now, locale} = context
  const {note, document} = openNote(context, params.id!)
  const question = stringOrEmpty(objectOrEmpty(context.request.body).message).trim()
  if (!question) throw localizedError(context, 400, 'invalid', 'message')
  const saveMessage = (role: 'user' | 'assistant', content: string) => {
    const message = {id: newId(), role, content, createdAt: toIsoString(now())}
    db.prepare(
      `INSERT INTO note_chat_messages (id, noteId, userId, role, text, createdAt)
        VALUES (?, ?, ?, ?, ?, ?)`,
    ).run(message.id, note.id, userId, role, content, message.createdAt)
    return message
  }
  return {
    userMessage: saveMessage('user', question),
    aiMessage: saveMessage('assistant', answerFromNote(document, question, locale)),
    sessionId: `note:${note.id}`,
  }
}

export const noteAi: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS note_chat_messages (
      position INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, noteId TEXT NOT NULL,
      userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      role TEXT NOT NULL, text TEXT NOT NULL, createdAt TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS note_chat_messages_by_note
      ON note_chat_messages (noteId, userId, position);
  `,
  routes: [
    {method: 'POST', path: '/notes/organize', handle: organizeNote},
    {method: 'POST', path: '/notes/research', handle: research},
    {method: 'POST', path: '/tandeo/notes/:id/extract-tasks', handle: extractTasks},
    {method: 'GET', path: '/notes/:id/chat', handle: listMessages},
    {method: 'GET', path: '/notes/:id/chat/history', handle: listMessages},
    {method: 'POST', path: '/notes/:id/chat', handle: ask},
  ],
}
