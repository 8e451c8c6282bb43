import type {StoreCore} from '../store/core'
import type {AiChatSendRequest, AiChatSessionPage, RealtimeAcknowledgement} from '../types'
import type {Realtime} from '../sync/socket'

export interface AiChat {
  sendAiChat: (request: AiChatSendRequest) => Promise<RealtimeAcknowledgement>
  deleteAiChat: (sessionId: string) => Promise<void>
  loadAiChatMessages: (sessionId: string) => Promise<void>
  loadAiChatSessions: (options?: {
    limit?: number
    cursor?: string
    query?: string
  }) => Promise<AiChatSessionPage>
}

export function createAiChat(core: StoreCore, {realtime}: {realtime: Realtime}): AiChat {
  return {
    async sendAiChat(request) {
      await core.requireAiConsent()
      return realtime.emitAiAck('ai:chat:send', request)
    },
    async deleteAiChat(sessionId) {
      await realtime.emitAiAck('ai:chat:delete', {sessionId})
    },
    loadAiChatMessages: () => core.requireAiConsent(),
    async loadAiChatSessions() {
      await core.requireAiConsent()
      return {items: [], nextCursor: null}
    },
  }
}
