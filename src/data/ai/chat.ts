import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {firstReason} from '../replyFields'
import {isRecord} from '@/auth/api/errors'
import {omitFields} from '../model/changes'
import type {StoreCore} from '../store/core'
import type {Realtime} from '../store/moduleInterfaces'
import {type AiEvents, type AiPayload, changeAiState} from './aiEvents'
import {getSnapshotAnalyses} from './analysisRuns'
import {
  EMPTY_THREAD,
  readChatHistory,
  readChatMessage,
  readChatPage,
  mergeChatHistory,
  upsertMessage,
  appendAnswerDelta,
  prependSession,
} from './chatThreads'
import type {AiChatThread} from '../model/aiTypes'

/** When an answer pauses for this long, its messages are fetched to check whether it is complete. */
const ANSWER_TIMEOUT_MS = 20_000
const SESSION_PAGE_SIZE = 3
const MESSAGE_PAGE_SIZE = 50

type AiChat = Pick<
  DataOperations,
  'sendAiChat' | 'deleteAiChat' | 'loadAiChatMessages' | 'loadAiChatSessions'
>

type Threads = Record<string, AiChatThread>

export function createAiChat(
  core: StoreCore,
  {realtime, events}: {realtime: Realtime; events: AiEvents},
): AiChat {
  /** Sequence number of the last received delta by session. The numbers continue across answers. */
  const lastDeltaSequences = new Map<string, number>()
  const answerTimeouts = new Map<string, () => void>()
  core.onReset(() => {
    lastDeltaSequences.clear()
    for (const sessionId of answerTimeouts.keys()) stopAnswerTimeout(sessionId)
  })

  const threadOf = (sessionId: string) => core.get().aiState.chatsBySession[sessionId]
  const changeThread = (
    sessionId: string,
    change: (thread: AiChatThread) => Partial<AiChatThread>,
  ) =>
    changeAiState(core, ({chatsBySession}) => {
      const thread = chatsBySession[sessionId] ?? EMPTY_THREAD
      return {chatsBySession: {...chatsBySession, [sessionId]: {...thread, ...change(thread)}}}
    })

  const readMessages = async (sessionId: string) =>
    readChatHistory(
      await core.request(
        `/ai-chat/${encodeURIComponent(sessionId)}/messages?limit=${MESSAGE_PAGE_SIZE}&offset=0`,
      ),
    )

  // The timeout runs until the answer ends, even if the connection is lost. Otherwise the chat would stay in
  // the "generating" state, which blocks new messages.

  function stopAnswerTimeout(sessionId: string) {
    answerTimeouts.get(sessionId)?.()
    answerTimeouts.delete(sessionId)
  }

  function startAnswerTimeout(sessionId: string) {
    stopAnswerTimeout(sessionId)
    const isCurrent = core.createFreshnessCheck()
    const stop = core.scheduleTimeout(ANSWER_TIMEOUT_MS, () => {
      answerTimeouts.delete(sessionId)
      if (isCurrent()) void checkAnswer(sessionId, isCurrent)
    })
    answerTimeouts.set(sessionId, stop)
  }

  async function checkAnswer(sessionId: string, isCurrent: () => boolean) {
    const {aiNoAnswerCreated, aiAnswerCheckFailed} = dataCopy.errors
    // The answer may have continued or ended during the request.
    const isFinished = () =>
      !isCurrent() || answerTimeouts.has(sessionId) || !threadOf(sessionId)?.generating
    if (isFinished()) return
    try {
      const messages = await readMessages(sessionId)
      if (isFinished()) return
      const isAnswered = messages.at(-1)?.role === 'assistant'
      changeThread(sessionId, () => ({
        ...(isAnswered && {messages}),
        generating: false,
        error: isAnswered ? null : aiNoAnswerCreated,
      }))
    } catch {
      if (isFinished()) return
      changeThread(sessionId, () => ({generating: false, error: aiAnswerCheckFailed}))
    }
  }

  events.on('ai:chat:user:created', payload => {
    const {sessionId} = payload
    if (typeof sessionId !== 'string' || !sessionId) return
    const message = readChatMessage(payload.message, sessionId)
    if (!message || events.isDuplicate(payload)) return
    startAnswerTimeout(sessionId)
    changeThread(sessionId, ({messages}) => ({
      messages: upsertMessage(messages, message),
      loading: false,
      generating: true,
      error: null,
    }))
    changeAiState(core, ({sessions}) => ({sessions: prependSession(sessions, message)}))
  })

  events.on('ai:chat:assistant:delta', payload => {
    const {sessionId, messageId, sequence, text} = payload
    const hasIds = typeof sessionId === 'string' && typeof messageId === 'string'
    if (!hasIds || !sessionId || !messageId) return
    if (typeof sequence !== 'number' || typeof text !== 'string') return
    const last = lastDeltaSequences.get(sessionId)
    const isNext = last === undefined ? sequence === 0 || sequence === 1 : sequence === last + 1
    if (!isNext && (last === undefined || sequence > last)) {
      // A delta was missed, so a snapshot with the complete text is requested.
      realtime.requestAiSnapshot()
      return
    }
    if (events.isDuplicate(payload) || !isNext) return
    lastDeltaSequences.set(sessionId, sequence)
    startAnswerTimeout(sessionId)
    changeThread(sessionId, ({messages}) => ({
      messages: appendAnswerDelta(messages, {sessionId, messageId, text}, core.nowIso()),
      loading: false,
      generating: true,
      error: null,
    }))
  })

  /** Subscribes to an event that ends an answer. */
  const onEnd = (event: string, end: (sessionId: string, payload: AiPayload) => void) =>
    events.on(event, payload => {
      const {sessionId} = payload
      if (typeof sessionId !== 'string' || !sessionId || events.isDuplicate(payload)) return
      stopAnswerTimeout(sessionId)
      end(sessionId, payload)
    })

  onEnd('ai:chat:assistant:completed', (sessionId, payload) => {
    const message = readChatMessage(payload.message, sessionId)
    if (message) {
      core.deps.capture('ai chat response completed')
      changeThread(sessionId, ({messages}) => ({
        messages: upsertMessage(messages, message),
        loading: false,
        generating: false,
        error: null,
      }))
    } else if (threadOf(sessionId)) {
      const error = dataCopy.errors.aiIncompleteAnswer
      changeThread(sessionId, () => ({generating: false, error}))
    }
  })

  onEnd('ai:chat:assistant:failed', (sessionId, {message, code}) => {
    core.deps.capture('ai chat response failed', {reason: code ? 'service_error' : 'unknown'})
    const error = firstReason(message, code) ?? dataCopy.errors.aiAnswerFailed
    changeThread(sessionId, () => ({loading: false, generating: false, error}))
  })

  const threadsOf = (chats: AiPayload): Threads =>
    Object.fromEntries(
      Object.entries(chats)
        .filter((entry): entry is [string, AiPayload] => isRecord(entry[1]))
        .map(([sessionId, {messages, generating, error}]) => [
          sessionId,
          {
            messages: (Array.isArray(messages) ? messages : []).flatMap(
              message => readChatMessage(message, sessionId) ?? [],
            ),
            loading: false,
            generating: Boolean(generating),
            error: error ? (firstReason(error) ?? dataCopy.errors.aiAnswerFailed) : null,
          },
        ]),
    )

  events.on('ai:snapshot', payload => {
    const chats = isRecord(payload.chats) ? payload.chats : null
    const streaming = Array.isArray(payload.streamingMessages)
      ? payload.streamingMessages.filter(isRecord)
      : []
    const setLastDeltaSequence = (sessionId: unknown, sequence: unknown) => {
      if (typeof sessionId === 'string' && typeof sequence === 'number') {
        lastDeltaSequences.set(sessionId, sequence)
      }
    }
    for (const {sessionId, sequence} of streaming) setLastDeltaSequence(sessionId, sequence)
    for (const [sessionId, chat] of Object.entries(chats ?? {})) {
      if (isRecord(chat)) setLastDeltaSequence(sessionId, chat.lastAssistantSequence)
    }
    changeAiState(core, ({chatsBySession}) => {
      const threads = chats ? threadsOf(chats) : {...chatsBySession}
      for (const {sessionId, message: value} of streaming) {
        if (typeof sessionId !== 'string' || !sessionId) continue
        const message = readChatMessage(value, sessionId)
        if (!message) continue
        const messages = upsertMessage(threads[sessionId]?.messages ?? [], message)
        threads[sessionId] = {messages, loading: false, generating: true, error: null}
      }
      return {...getSnapshotAnalyses(payload), chatsBySession: threads}
    })
    const threads = core.get().aiState.chatsBySession
    for (const sessionId of answerTimeouts.keys()) {
      if (!threads[sessionId]?.generating) stopAnswerTimeout(sessionId)
    }
    for (const [sessionId, {generating}] of Object.entries(threads)) {
      if (generating) startAnswerTimeout(sessionId)
    }
  })

  return {
    async sendAiChat({requestId, text, sessionId, scope}) {
      await core.requireAiConsent()
      core.deps.capture('ai chat message sent', {
        scope_type: scope.type,
        is_existing_session: Boolean(sessionId),
      })
      try {
        return await realtime.emitAiAck('ai:chat:send', {
          requestId,
          text,
          ...(sessionId && {sessionId}),
          scope:
            scope.type === 'workspace'
              ? {type: 'workspace', workspaceId: core.ids.resolve(scope.workspaceId)}
              : {type: 'all'},
        })
      } catch (error) {
        core.deps.capture('ai chat message failed', {reason: 'request_error'})
        throw error
      }
    },

    async deleteAiChat(sessionId) {
      await realtime.emitAiAck('ai:chat:delete', {sessionId})
      lastDeltaSequences.delete(sessionId)
      stopAnswerTimeout(sessionId)
      changeAiState(core, ({chatsBySession, sessions}) => ({
        chatsBySession: omitFields(chatsBySession, [sessionId]) as Threads,
        sessions: sessions.filter(({id}) => id !== sessionId),
      }))
    },

    async loadAiChatMessages(sessionId) {
      await core.requireAiConsent()
      const isCurrent = core.createFreshnessCheck()
      changeThread(sessionId, () => ({loading: true, error: null}))
      const previousMessages = threadOf(sessionId)!.messages
      const canApply = () => isCurrent() && core.session().hasAiConsent
      try {
        const history = await readMessages(sessionId)
        if (!canApply()) return
        changeThread(sessionId, thread => ({
          ...mergeChatHistory(thread, previousMessages, history),
          loading: false,
          error: null,
        }))
      } catch (error) {
        if (canApply()) changeThread(sessionId, () => ({loading: false}))
        throw error
      }
    },

    async loadAiChatSessions({limit = SESSION_PAGE_SIZE, cursor, query = ''} = {}) {
      await core.requireAiConsent()
      const isCurrent = core.createFreshnessCheck()
      const trimmedQuery = query.trim()
      const page = readChatPage(
        await core.request(
          `/ai-chat?limit=${limit}` +
            (cursor ? `&cursor=${encodeURIComponent(cursor)}` : '') +
            (trimmedQuery ? `&query=${encodeURIComponent(trimmedQuery)}` : ''),
        ),
      )
      if (isCurrent() && !cursor && !trimmedQuery)
        changeAiState(core, () => ({sessions: page.items}))
      return page
    },
  }
}
