/** Phase of a screen assistant session and, while active, its current activity. */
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
  /** Stays true after sharing has ended. */
  broadcastStarted: boolean
  sharingStartedAtMs: number | null
  /** ID of the screenshot request for the user's latest speech. */
  pendingRequestId: string | null
  /** Error message for the user. */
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

/** Returns the same object if nothing changes. */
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

/** Speech turns are answered one at a time. Turns that arrive meanwhile are merged into one. */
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

/** Starts a turn, or queues it if another is active or sharing hasn't started. */
export const enqueueScreenAssistantTurn = (
  queue: ScreenAssistantTurnQueueState,
  canStart: boolean,
): ScreenAssistantTurnDecision =>
  queue.active || !canStart ? {state: {...queue, queued: true}, shouldStart: false} : STARTED

/** Starts the queued turn, if any, once sharing has started. */
export const startQueuedScreenAssistantTurn = (
  queue: ScreenAssistantTurnQueueState,
): ScreenAssistantTurnDecision =>
  queue.active || !queue.queued ? {state: queue, shouldStart: false} : STARTED

export const completeScreenAssistantTurn = ({
  queued,
}: ScreenAssistantTurnQueueState): ScreenAssistantTurnDecision =>
  queued ? STARTED : {state: initialScreenAssistantTurnQueueState, shouldStart: false}
