/** Functions on chat threads: parses the service's messages and merges them into the state. */
import {isRecord} from '@/auth/api/errors'
import {nullableText, objectOf} from '../store/coerceRecords'
import {type Fields, readEach, textOrNull} from '../replyFields'
import type {AiChatMessage, AiChatSession, AiChatSessionPage, AiChatThread} from '../model/aiTypes'

const TITLE_LENGTH = 50
const MAX_SESSIONS = 3

export const EMPTY_THREAD: AiChatThread = {
  messages: [],
  loading: false,
  generating: false,
  error: null,
}

const text = (value: unknown) => textOrNull(value) ?? ''

const toMessage = (value: Fields, sessionId: unknown): AiChatMessage => ({
  id: text(value.id),
  sessionId: text(sessionId),
  role: text(value.role),
  content: text(value.text),
  createdAt: text(value.createdAt),
  suggestedReplies: value.suggestedReplies ?? null,
})

/** Parses the message in an event; null if a field is missing. */
export function readChatMessage(value: unknown, sessionId: string): AiChatMessage | null {
  if (!isRecord(value) || typeof value.text !== 'string') return null
  const message = toMessage(value, sessionId)
  return message.id && message.role && message.createdAt ? message : null
}

export const readChatHistory = (reply: unknown): AiChatMessage[] =>
  readEach(reply, value => {
    const message = isRecord(value) ? toMessage(value, value.sessionId) : null
    return message?.id ? message : null
  })

const coerceScope = objectOf({type: nullableText, workspaceId: nullableText})
const coerceSession = objectOf({
  id: nullableText,
  title: nullableText,
  scope: coerceScope,
  context: coerceScope,
  createdAt: nullableText,
  updatedAt: nullableText,
})

export function readChatPage(reply: unknown): AiChatSessionPage {
  const {items, nextCursor} = isRecord(reply) ? reply : {items: reply, nextCursor: null}
  const sessions = readEach(items, value => coerceSession(value) as AiChatSession | null)
  return {items: sessions.filter(({id}) => Boolean(id)), nextCursor: textOrNull(nextCursor)}
}

export const upsertMessage = (
  messages: readonly AiChatMessage[],
  message: AiChatMessage,
): AiChatMessage[] =>
  messages.some(({id}) => id === message.id)
    ? messages.map(other => (other.id === message.id ? message : other))
    : [...messages, message]

interface AnswerDelta {
  sessionId: string
  messageId: string
  text: string
}

export function appendAnswerDelta(
  messages: readonly AiChatMessage[],
  {sessionId, messageId, text}: AnswerDelta,
  createdAt: string,
): AiChatMessage[] {
  const existing = messages.find(({id}) => id === messageId) ?? {
    id: messageId,
    sessionId,
    role: 'assistant',
    content: '',
    createdAt,
    suggestedReplies: null,
  }
  return upsertMessage(messages, {...existing, content: existing.content + text})
}

/**
 * Merges the fetched history with messages that arrived during the request and the answer being generated,
 * which the history may lack.
 */
export function mergeChatHistory(
  thread: AiChatThread,
  known: readonly AiChatMessage[],
  history: readonly AiChatMessage[],
): Pick<AiChatThread, 'messages' | 'generating'> {
  const newest = thread.messages.at(-1)
  const generatedMessage = thread.generating && newest?.role === 'assistant' ? newest : null
  const newMessages = thread.messages.filter(
    message => message === generatedMessage || !known.includes(message),
  )
  return {
    messages: newMessages.reduce(upsertMessage, [...history]),
    generating:
      thread.generating && (newMessages.length > 0 || history.at(-1)?.role !== 'assistant'),
  }
}

/** Moves the session of the last message to the top. */
export const prependSession = (
  sessions: readonly AiChatSession[],
  {sessionId, content, createdAt}: AiChatMessage,
): AiChatSession[] =>
  [
    {id: sessionId, title: content.slice(0, TITLE_LENGTH), createdAt, updatedAt: createdAt},
    ...sessions.filter(({id}) => id !== sessionId),
  ].slice(0, MAX_SESSIONS)
