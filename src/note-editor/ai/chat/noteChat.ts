import {getUserFacingMessage} from '@/auth/api/errors'
import {sendOnce, type UnansweredKeys} from '@/auth/api/sendOnce'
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

/** The conversation about one note, which the service keeps: each opening reads it anew. */
export function createNoteChat(apiFetch: ApiFetch, noteId: string) {
  const {get, set, change, subscribe} = createStore(emptyChat)
  /** Answers to an earlier opening no longer count. */
  let opening = 0

  /** Emptied when the conversation is loaded: it then shows whether a question arrived. */
  const unansweredKeys: UnansweredKeys = new Map()

  return {
    get,
    subscribe,
    type: (input: string) => change({input}),
    async open() {
      const number = ++opening
      unansweredKeys.clear()
      set({...emptyChat, isLoading: true})
      try {
        const reply = await loadNoteAIChatHistory(apiFetch, noteId)
        if (number === opening) change({...readChatHistory(reply, noteId), isLoading: false})
      } catch (error) {
        if (number !== opening) return
        console.warn('The conversation about the note could not be loaded', error)
        change({errorText: noteAiCopy.errors.historyLoad, isLoading: false})
      }
    },
    close() {
      opening += 1
    },
    async send() {
      const {input, isLoading, isSending, sessionId} = get()
      const question = input.trim()
      if (!question || isLoading || isSending) return
      const number = opening
      change({isSending: true, errorText: ''})
      try {
        const send: ApiFetch = (path, options) =>
          sendOnce(apiFetch, {unansweredKeys})(path, {timeoutMs: AI_TIMEOUT_MS, ...options})
        const answered = await askAboutNote(send, noteId, question, sessionId)
        if (number !== opening) return
        change({
          messages: [...get().messages, ...answered.messages],
          sessionId: answered.sessionId,
          input: '',
          isSending: false,
        })
      } catch (error) {
        if (number !== opening) return
        console.warn('The question about the note could not be sent', error)
        change({
          errorText: getUserFacingMessage(error, noteAiCopy.errors.sendFailed),
          isSending: false,
        })
      }
    },
  }
}
