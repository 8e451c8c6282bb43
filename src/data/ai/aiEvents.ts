/** Shared by all AI modules of the store. */
import type {StoreCore} from '../store/core'
import type {Realtime} from '../store/moduleInterfaces'
import {isRecord} from '@/auth/api/errors'
import type {AiState} from '../model/aiTypes'

const MAX_REMEMBERED_EVENTS = 1000

/** The AI state isn't persisted. */
export const changeAiState = (core: StoreCore, change: (state: AiState) => Partial<AiState>) =>
  core.updateWithoutPersisting(({aiState}) => ({aiState: {...aiState, ...change(aiState)}}))

export type AiPayload = Record<string, unknown>

export interface AiEvents {
  on: (event: string, handler: (payload: AiPayload) => void) => void
  /** Returns true for an event that was received before. */
  isDuplicate: (payload: AiPayload) => boolean
}

export function createAiEvents(core: StoreCore, {realtime}: {realtime: Realtime}): AiEvents {
  const seenEventIds = new Set<unknown>()
  core.onReset(() => seenEventIds.clear())
  return {
    on: (event, handler) =>
      void realtime.subscribeRealtime(event, payload => handler(isRecord(payload) ? payload : {})),
    isDuplicate({eventId}) {
      if (!eventId) return false
      if (seenEventIds.has(eventId)) return true
      seenEventIds.add(eventId)
      if (seenEventIds.size > MAX_REMEMBERED_EVENTS)
        seenEventIds.delete(seenEventIds.values().next().value)
      return false
    },
  }
}
