/** How the realtime connection is doing, for whoever looks for the reason why something is missing. */
import {useSyncExternalStore} from 'react'
import {systemClock} from '@/platform/clock'

export type RealtimeChannel = 'sync' | 'notifications'

export interface RealtimeDiagnostic {
  status: 'idle' | 'connecting' | 'connected' | 'disconnected' | 'error'
  url: string | null
  /** Milliseconds since 1970. */
  connectedAt: number | null
  lastEvent: string | null
  /** Since the app started. */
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

let diagnostics: Readonly<Record<RealtimeChannel, RealtimeDiagnostic>> = {
  sync: initial,
  notifications: initial,
}
const listeners = new Set<() => void>()

function replace(channel: RealtimeChannel, next: RealtimeDiagnostic) {
  diagnostics = {...diagnostics, [channel]: next}
  for (const listener of listeners) listener()
}

export function updateRealtimeDiagnostic(
  channel: RealtimeChannel,
  patch: Partial<Omit<RealtimeDiagnostic, 'eventCount'>>,
): void {
  const previous = diagnostics[channel]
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
  const previous = diagnostics[channel]
  replace(channel, {...previous, lastEvent: event, eventCount: previous.eventCount + 1})
}

export const getRealtimeDiagnostics = () => diagnostics

function subscribe(listener: () => void) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export const useRealtimeDiagnostics = () =>
  useSyncExternalStore(subscribe, getRealtimeDiagnostics, getRealtimeDiagnostics)
