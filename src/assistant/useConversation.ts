import {useEffect, useLayoutEffect, useState, useSyncExternalStore} from 'react'
import {useDataSelector} from '@/data/context'
import {useRestoredDraft, useDraftPersistence} from '@/editors/draftPersistence'
import {useBeforeUnloadPrompt} from '@/editors/useUnsavedChangesGuard'
import {deviceCrypto} from '@/platform/crypto'
import {createConversation} from './chat/conversation'

/** Key of the persisted draft. */
const DRAFT_KEY = 'question'

/** Returns the chat of the AI tab. Its state survives closing the chat. */
export function useConversation() {
  const latest = {
    sendAiChat: useDataSelector(data => data.sendAiChat),
    deleteAiChat: useDataSelector(data => data.deleteAiChat),
    loadAiChatMessages: useDataSelector(data => data.loadAiChatMessages),
    getCurrentId: useDataSelector(data => data.getCurrentId),
    workspaces: useDataSelector(data => data.workspaces),
    sessions: useDataSelector(data => data.aiState.sessions),
    newRequestId: () => deviceCrypto.randomUUID(),
  }
  const question = useRestoredDraft<string>(DRAFT_KEY)
  const [conversation] = useState(() => createConversation(latest, question ?? ''))
  useLayoutEffect(() => conversation.setOptions(latest))

  const readQuestion = () => conversation.get().draft.trim()
  useBeforeUnloadPrompt(() => readQuestion() !== '')
  useDraftPersistence(DRAFT_KEY, () => readQuestion() || null)

  const loadAiChatSessions = useDataSelector(data => data.loadAiChatSessions)
  useEffect(() => {
    loadAiChatSessions().catch(() => {})
  }, [loadAiChatSessions])
  return {
    conversation,
    state: useSyncExternalStore(conversation.subscribe, conversation.get, conversation.get),
  }
}
