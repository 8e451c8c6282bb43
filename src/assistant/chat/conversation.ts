/** State of the chat without its messages: the open session, its scope and the draft. */
import {getUserFacingMessage} from '@/auth/api/errors'
import type {AiChatSession} from '@/data/model/aiTypes'
import type {DataOperations} from '@/data/context'
import type {Workspace} from '@/data/types'
import {createStore} from '@/platform/createStore'
import {aiScreenCopy} from '../copy'
import {
  ALL_WORK,
  chatScopeIdFromSession,
  getSendKey,
  isSupportedChatScopeId,
  type ScopeId,
  getWorkspaceScopeId,
  toChatScope,
} from './chatScope'

export interface ConversationState {
  isOpen: boolean
  /** Null until the first message has been sent. */
  sessionId: string | null
  scopeId: ScopeId
  draft: string
  isSending: boolean
  /** Shown if the store has no error for the session. */
  error: string | null
  sheet: 'history' | 'menu' | 'scope' | null
}

/** Store data and operations that the chat uses. They are updated on every render. */
interface ConversationOptions extends Pick<
  DataOperations,
  'sendAiChat' | 'deleteAiChat' | 'loadAiChatMessages' | 'getCurrentId'
> {
  workspaces: readonly Workspace[]
  /** Sorted, newest first. */
  sessions: readonly AiChatSession[]
  newRequestId: () => string
}

/**
 * Keeps the draft, because the user may start a new conversation for a question that is already
 * typed.
 */
const NEW_CONVERSATION_STATE = {sessionId: null, error: null, sheet: null, isOpen: true}

export function createConversation(firstOptions: ConversationOptions, draft = '') {
  let options = firstOptions
  const state = createStore<ConversationState>({
    isOpen: false,
    sessionId: null,
    scopeId: ALL_WORK,
    draft,
    isSending: false,
    error: null,
    sheet: null,
  })

  /**
   * The last attempt to send. The same message is retried with the same request ID, so that the
   * service stores it only once.
   */
  let attempt: {key: string; requestId: string} | null = null

  async function loadMessages(sessionId: string) {
    state.change({error: null})
    try {
      await options.loadAiChatMessages(sessionId)
    } catch (error) {
      if (state.get().sessionId !== sessionId) return
      state.change({error: getUserFacingMessage(error, aiScreenCopy.errors.openChat)})
    }
  }

  function openSession(session: AiChatSession) {
    const scopeId = chatScopeIdFromSession(session)
    state.change({
      sessionId: session.id,
      isOpen: true,
      sheet: null,
      ...(isSupportedChatScopeId(scopeId) && {scopeId}),
    })
    void loadMessages(session.id)
  }

  /** Set during a delete: the store removes the messages first, and they must not be reloaded. */
  let deletedId: string | null = null

  async function deleteSession(sessionId: string) {
    const wasActive = state.get().sessionId === sessionId
    deletedId = sessionId
    await options.deleteAiChat(sessionId).finally(() => (deletedId = null))
    if (wasActive && state.get().sessionId === sessionId) state.change({sessionId: null, draft: ''})
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    setOptions(next: ConversationOptions) {
      options = next
      // A project created on this device gets a new ID from the service while it is the scope.
      const {scopeId} = state.get()
      const scope = toChatScope(scopeId, [])
      if (scope.type !== 'workspace') return
      const current = getWorkspaceScopeId(next.getCurrentId(scope.workspaceId))
      if (current !== scopeId) state.change({scopeId: current})
    },
    setDraft: (draft: string) => state.change({draft}),
    showSheet: (sheet: ConversationState['sheet']) => state.change({sheet}),
    close: () => state.change({isOpen: false}),
    openSession,
    startNew: () => state.change(NEW_CONVERSATION_STATE),
    discussProject(workspaceId: string) {
      const isListed = options.workspaces.some(({id}) => id === workspaceId)
      state.change({
        ...NEW_CONVERSATION_STATE,
        scopeId: isListed ? getWorkspaceScopeId(workspaceId) : ALL_WORK,
      })
    },
    reopen: () => {
      const {sessionId} = state.get()
      const [newest] = options.sessions
      state.change({isOpen: true, error: null})
      if (sessionId) void loadMessages(sessionId)
      else if (newest) openSession(newest)
    },
    /** Reloads the open session's messages if the store no longer has them. */
    reloadMessages() {
      const {isOpen, sessionId} = state.get()
      if (isOpen && sessionId && sessionId !== deletedId) void loadMessages(sessionId)
    },
    deleteSession,
    async deleteActive() {
      const {sessionId} = state.get()
      if (!sessionId) return
      state.change({sheet: null, error: null})
      try {
        await deleteSession(sessionId)
      } catch (error) {
        state.change({error: getUserFacingMessage(error, aiScreenCopy.errors.deleteChat)})
      }
    },
    pickScope: (scopeId: ScopeId) => state.change({scopeId, sheet: null}),

    async sendChat() {
      const {draft, isSending, sessionId, scopeId} = state.get()
      const text = draft.trim()
      if (text === '' || isSending) return
      const scope = toChatScope(scopeId, options.workspaces)
      const key = getSendKey(sessionId, scope, text)
      const requestId = attempt?.key === key ? attempt.requestId : options.newRequestId()
      attempt = {key, requestId}
      state.change({isSending: true, error: null, isOpen: true})
      try {
        const reply = await options.sendAiChat({requestId, text, sessionId, scope})
        attempt = null
        const {draft: written} = state.get()
        state.change({
          // Text typed while sending is kept for the next message.
          draft: written.startsWith(draft) ? written.slice(draft.length).trimStart() : written,
          ...(reply.sessionId && {sessionId: reply.sessionId}),
        })
      } catch (error) {
        state.change({error: getUserFacingMessage(error, aiScreenCopy.errors.sendMessage)})
      } finally {
        state.change({isSending: false})
      }
    },
  }
}

export type Conversation = ReturnType<typeof createConversation>
