import {isRecord, UserFacingError} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {type Fields, objectOrEmpty, plainText} from '@/data/replyFields'
import {noteAiCopy} from '../copy'
import {makeMessageId, pickList, pickText} from '../reading'

type ChatRole = 'user' | 'assistant'

export interface NoteAIChatMessage {
  id: string
  sessionId: string
  role: ChatRole
  content: string
  createdAt: string
  suggestedReplies: unknown
}

export interface ChatHistory {
  messages: NoteAIChatMessage[]
  /** ID of the conversation. */
  sessionId: string | null
}

const isText = (value: unknown): value is string => typeof value === 'string'

const isRole = (value: unknown): value is ChatRole => value === 'user' || value === 'assistant'

export function normalizeNoteAIChatMessage(
  raw: unknown,
  expectedRole: ChatRole,
  sessionId: string,
): NoteAIChatMessage {
  if (typeof raw !== 'object' || raw === null) {
    throw new UserFacingError(noteAiCopy.errors.chatMalformed)
  }
  const fields = objectOrEmpty(raw)
  const content = [fields.content, fields.text].find(isText)
  if (!content?.trim()) throw new UserFacingError(noteAiCopy.errors.chatEmpty)
  return {
    // A message with a missing or invalid ID gets a new one, so that it isn't lost.
    id: plainText(fields.id) || makeMessageId(sessionId, expectedRole),
    sessionId: plainText(fields.sessionId) || sessionId,
    role: isRole(fields.role) ? fields.role : expectedRole,
    content,
    createdAt: plainText(fields.createdAt) || new Date().toISOString(),
    suggestedReplies: fields.suggestedReplies ?? null,
  }
}

const defaultSession = (noteId: string) => `note:${noteId}`

function readHistoryEntry(entry: unknown, sessionId: string): NoteAIChatMessage | null {
  if (!isRecord(entry)) return null
  try {
    return normalizeNoteAIChatMessage(
      entry,
      entry.role === 'user' ? 'user' : 'assistant',
      sessionId,
    )
  } catch {
    return null
  }
}

/** Returns the messages of a conversation without invalid ones and duplicates. */
export function readChatHistory(reply: unknown, noteId: string): ChatHistory {
  const top = objectOrEmpty(reply)
  const container: Fields = [top.result, top.data].find(isRecord) ?? top
  const entries = Array.isArray(reply)
    ? reply
    : pickList(container, 'messages', 'items', 'history', 'chatMessages')
  const found =
    pickText(top, 'sessionId', 'chatSessionId') ?? pickText(container, 'sessionId', 'chatSessionId')
  const messages = new Map<string, NoteAIChatMessage>()
  for (const entry of entries ?? []) {
    const message = readHistoryEntry(entry, found ?? defaultSession(noteId))
    if (message && !messages.has(message.id)) messages.set(message.id, message)
  }
  const list = [...messages.values()]
  return {messages: list, sessionId: found ?? list[0]?.sessionId ?? null}
}

const chatPath = (noteId: string) => `/notes/${encodeURIComponent(noteId)}/chat`

export async function loadNoteAIChatHistory(apiFetch: ApiFetch, noteId: string): Promise<unknown> {
  try {
    return await apiFetch(chatPath(noteId))
  } catch {
    return apiFetch(`${chatPath(noteId)}/history`)
  }
}

/** Sends a question. Returns the stored question and its answer. */
export async function askAboutNote(
  apiFetch: ApiFetch,
  noteId: string,
  message: string,
  sessionId: string | null,
): Promise<{messages: NoteAIChatMessage[]; sessionId: string}> {
  const reply = await apiFetch(chatPath(noteId), {
    method: 'POST',
    body: JSON.stringify({
      message,
      language: 'ru',
      maxContextChunks: 6,
      ...(sessionId && {sessionId}),
    }),
  })
  if (!isRecord(reply)) throw new UserFacingError(noteAiCopy.errors.chatEmptyResponse)
  const {userMessage, aiMessage} = reply
  const named = [objectOrEmpty(userMessage), objectOrEmpty(aiMessage), reply]
    .map(fields => fields.sessionId)
    .find(Boolean)
  const session = (isText(named) && named.trim()) || (sessionId ?? defaultSession(noteId))
  return {
    messages: [
      normalizeNoteAIChatMessage(userMessage, 'user', session),
      normalizeNoteAIChatMessage(aiMessage, 'assistant', session),
    ],
    sessionId: session,
  }
}
