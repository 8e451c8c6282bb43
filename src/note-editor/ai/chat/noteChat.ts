import {getUserFacingMessage} from '@/auth/api/errors'
import {sendOnce, type UnansweredWrites} from '@/auth/api/sendOnce'
import {AI_TIMEOUT_MS} from '@/auth/api/timeout'
import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import {noteAiCopy} from '../copy'
import {askAboutNote, type ChatHistory, loadNoteAIChatHistory, readChatHistory} from './messages'

interface NoteChatState extends ChatHistory {
  input: string
  isLoading: boolean
  isSending: boolean
  errorText: string
}

const emptyChat: NoteChatState = {
  messages: [],
  sessionId: null,
  input: '',
  isLoading: false,
  isSending: false,
  errorText: '',
}

/** Creates the chat about one note. The service stores the conversation, and it is loaded whenever the sheet opens. */
export function createNoteChat(apiFetch: ApiFetch, noteId: string) {
  const {get, set, change, subscribe} = createStore(emptyChat)
  /** Changes whenever the sheet opens or closes. Responses to requests from before are ignored. */
  let latestOpening = 0

  /**
   * Idempotency keys of questions without an answer. Cleared on loading, because the conversation then shows which
   * questions arrived.
   */
  const unansweredWrites: UnansweredWrites = new Map()

  return {
    get,
    subscribe,
    type: (input: string) => change({input}),
    async open() {
      const opening = ++latestOpening
      unansweredWrites.clear()
      set({...emptyChat, isLoading: true})
      try {
        const reply = await loadNoteAIChatHistory(apiFetch, noteId)
        if (opening === latestOpening) change({...readChatHistory(reply, noteId), isLoading: false})
      } catch (error) {
        if (opening !== latestOpening) return
        console.warn('The conversation about the note could not be loaded', error)
        change({errorText: noteAiCopy.errors.historyLoad, isLoading: false})
      }
    },
    close() {
      latestOpening += 1
    },
    async send() {
      const {input, isLoading, isSending, sessionId} = get()
      const question = input.trim()
      if (!question || isLoading || isSending) return
      const opening = latestOpening
      change({isSending: true, errorText: ''})
      try {
        const send: ApiFetch = (path, options) =>
          sendOnce(apiFetch, {unansweredWrites})(path, {timeoutMs: AI_TIMEOUT_MS, ...options})
        const answered = await askAboutNote(send, noteId, question, sessionId)
        if (opening !== latestOpening) return
        change({
          messages: [...get().messages, ...answered.messages],
          sessionId: answered.sessionId,
          input: '',
          isSending: false,
        })
      } catch (error) {
        if (opening !== latestOpening) return
        console.warn('The question about the note could not be sent', error)
        change({
          errorText: getUserFacingMessage(error, noteAiCopy.errors.sendFailed),
          isSending: false,
        })
      }
    },
  }
}
