/** The state of the realtime connections, for debugging. */
import {useSyncExternalStore} from 'react'
import {systemClock} from '@/platform/clock'
import {createStore} from '@/platform/createStore'

type RealtimeChannel = 'sync' | 'notifications'

export interface RealtimeDiagnostic {
  status: 'idle' | 'connecting' | 'connected' | 'disconnected' | 'error'
  url: string | null
  /** Timestamp in milliseconds. */
  connectedAt: number | null
  lastEvent: string | null
  /** Number of events since the app started. */
  eventCount: number
  error: string | null
}

const initial: RealtimeDiagnostic = {
  status: 'idle',
  url: null,
  connectedAt: null,
  lastEvent: null,
  eventCount: 0,
  error: null,
}

const diagnostics = createStore<Readonly<Record<RealtimeChannel, RealtimeDiagnostic>>>({
  sync: initial,
  notifications: initial,
})

const replace = (channel: RealtimeChannel, next: RealtimeDiagnostic) =>
  diagnostics.change({[channel]: next})

export function updateRealtimeDiagnostic(
  channel: RealtimeChannel,
  patch: Partial<Omit<RealtimeDiagnostic, 'eventCount'>>,
): void {
  const previous = diagnostics.get()[channel]
  const isConnected = patch.status === 'connected'
  const {connectedAt = previous.connectedAt, error = previous.error} = patch
  replace(channel, {
    ...previous,
    ...patch,
    connectedAt:
      isConnected && previous.status !== 'connected' ? systemClock.now() : connectedAt || null,
    error: isConnected ? null : error || null,
  })
}

export function recordRealtimeDiagnosticEvent(channel: RealtimeChannel, event: string): void {
  const previous = diagnostics.get()[channel]
  replace(channel, {...previous, lastEvent: event, eventCount: previous.eventCount + 1})
}

export const getRealtimeDiagnostics = diagnostics.get

export const useRealtimeDiagnostics = () =>
  useSyncExternalStore(diagnostics.subscribe, diagnostics.get, diagnostics.get)
