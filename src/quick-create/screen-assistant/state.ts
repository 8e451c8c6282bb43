/** Where a session with the shared screen stands, and, once live, what it is doing. */
export interface ScreenAssistantSessionState {
  phase: 'preparing' | 'awaitingBroadcast' | 'active' | 'stopped' | 'error'
  activity:
    | 'watching'
    | 'hearing'
    | 'waitingForFrame'
    | 'sendingFrame'
    | 'thinking'
    | 'understood'
    | 'captureTimeout'
  /** Stays true when sharing has ended. */
  broadcastStarted: boolean
  sharingStartedAtMs: number | null
  /** The request for frames that the user's latest words wait for. */
  pendingRequestId: string | null
  /** In words for the user. */
  error: string | null
}

export const initialScreenAssistantSessionState: ScreenAssistantSessionState = {
  phase: 'preparing',
  activity: 'watching',
  broadcastStarted: false,
  sharingStartedAtMs: null,
  pendingRequestId: null,
  error: null,
}

export type ScreenAssistantSessionEvent =
  | {type: 'broadcastStarted'; startedAtMs: number}
  | {type: 'turnCommitted' | 'frameSent' | 'captureTimedOut'; requestId: string}
  | {type: 'failed'; error: string}
  | {
      type:
        | 'voiceConnected'
        | 'speechStarted'
        | 'speechStopped'
        | 'responseStarted'
        | 'draftUnderstood'
        | 'responseDone'
        | 'resumeWatching'
        | 'stopped'
    }

/** Gives the same record back when nothing changes. */
export function reduceScreenAssistantSession(
  state: ScreenAssistantSessionState,
  event: ScreenAssistantSessionEvent,
): ScreenAssistantSessionState {
  const {type} = event
  if (type === 'failed') return {...state, phase: 'error', error: event.error}
  if (type === 'stopped') return {...state, phase: 'stopped', pendingRequestId: null, error: null}
  if (state.phase === 'stopped' || state.phase === 'error') return state
  if (type === 'voiceConnected') return {...state, phase: 'awaitingBroadcast'}
  if (type === 'broadcastStarted') {
    if (state.broadcastStarted) return state
    const sharingStartedAtMs = state.sharingStartedAtMs ?? event.startedAtMs
    return {
      ...state,
      phase: 'active',
      activity: 'watching',
      broadcastStarted: true,
      sharingStartedAtMs,
    }
  }
  return state.broadcastStarted ? followActivity(state, event) : state
}

function followActivity(
  state: ScreenAssistantSessionState,
  event: ScreenAssistantSessionEvent,
): ScreenAssistantSessionState {
  const {activity, pendingRequestId} = state
  switch (event.type) {
    case 'speechStarted':
      return {...state, activity: 'hearing'}
    case 'turnCommitted':
      if (pendingRequestId) return state
      return {...state, activity: 'waitingForFrame', pendingRequestId: event.requestId}
    case 'frameSent':
      if (event.requestId !== pendingRequestId) return state
      return {...state, activity: 'sendingFrame', pendingRequestId: null}
    case 'captureTimedOut':
      if (event.requestId !== pendingRequestId) return state
      return {...state, activity: 'captureTimeout', pendingRequestId: null}
    case 'responseStarted':
      return {...state, activity: 'thinking'}
    case 'draftUnderstood':
      return {...state, activity: 'understood'}
    case 'responseDone':
      return activity === 'understood' ? state : {...state, activity: 'watching'}
    case 'resumeWatching':
      return activity === 'understood' || activity === 'captureTimeout'
        ? {...state, activity: 'watching'}
        : state
    default:
      return state
  }
}

/** What the user says is answered one turn after the other; whatever waits becomes one turn. */
export interface ScreenAssistantTurnQueueState {
  active: boolean
  queued: boolean
}

export interface ScreenAssistantTurnDecision {
  state: ScreenAssistantTurnQueueState
  shouldStart: boolean
}

export const initialScreenAssistantTurnQueueState: ScreenAssistantTurnQueueState = {
  active: false,
  queued: false,
}

const STARTED: ScreenAssistantTurnDecision = {
  state: {active: true, queued: false},
  shouldStart: true,
}

/** A turn that comes before the screen can be seen waits, too. */
export const enqueueScreenAssistantTurn = (
  queue: ScreenAssistantTurnQueueState,
  canStart: boolean,
): ScreenAssistantTurnDecision =>
  queue.active || !canStart ? {state: {...queue, queued: true}, shouldStart: false} : STARTED

/** The screen can be seen from now on. */
export const startQueuedScreenAssistantTurn = (
  queue: ScreenAssistantTurnQueueState,
): ScreenAssistantTurnDecision =>
  queue.active || !queue.queued ? {state: queue, shouldStart: false} : STARTED

export const completeScreenAssistantTurn = ({
  queued,
}: ScreenAssistantTurnQueueState): ScreenAssistantTurnDecision =>
  queued ? STARTED : {state: initialScreenAssistantTurnQueueState, shouldStart: false}
