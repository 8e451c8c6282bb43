/** What all that the AI does for the store has in common. */
import type {StoreCore} from '../store/core'
import type {Realtime} from '../store/moduleInterfaces'
import {isRecord} from '@/auth/api/errors'
import type {AiState} from '../model/aiTypes'

const EVENTS_REMEMBERED = 1000

/** Nothing of it is kept on the device. */
export const changeAiState = (core: StoreCore, change: (state: AiState) => Partial<AiState>) =>
  core.updateWithoutPersisting(({aiState}) => ({aiState: {...aiState, ...change(aiState)}}))

export type AiPayload = Record<string, unknown>

export interface AiEvents {
  on: (event: string, handler: (payload: AiPayload) => void) => void
  /** True for an event that was told before, and remembers every other one. */
  isDuplicate: (payload: AiPayload) => boolean
}

export function createAiEvents(core: StoreCore, {realtime}: {realtime: Realtime}): AiEvents {
  const seen = new Set<unknown>()
  core.onReset(() => seen.clear())
  return {
    on: (event, handler) =>
      void realtime.subscribeRealtime(event, payload => handler(isRecord(payload) ? payload : {})),
    isDuplicate({eventId}) {
      if (!eventId) return false
      if (seen.has(eventId)) return true
      seen.add(eventId)
      if (seen.size > EVENTS_REMEMBERED) seen.delete(seen.values().next().value)
      return false
    },
  }
}
