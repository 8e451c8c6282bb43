import {screenAssistantCopy} from './copy'
import type {ScreenAssistantSessionState} from './state'

type Activity = ScreenAssistantSessionState['activity']

/** Activities that have another name in the live activity. */
const RENAMED: Partial<Record<Activity, 'listening' | 'captureError'>> = {
  watching: 'listening',
  captureTimeout: 'captureError',
}

/** Content of the system's live activity for a running session. */
export interface ScreenAssistantLiveActivityProps {
  sharingState: 'waitingForBroadcast' | 'live'
  activityState: 'waiting' | 'listening' | 'captureError' | Activity
  /** When sharing started or, before that, when the session did. */
  startedAt: number
  primaryText: string
  statusText: string
  liveText: string
  draftCount: number
  additionalDraftCount: number
}

/** Returns the text for the session's current activity. */
export function describeActivity(activity: Activity, draftCount: number): string {
  switch (activity) {
    case 'watching':
      return screenAssistantCopy.listening
    case 'understood':
      return draftCount > 0
        ? screenAssistantCopy.draftsPrepared(draftCount)
        : screenAssistantCopy.listening
    default:
      return screenAssistantCopy[activity]
  }
}

export function makeLiveActivityProps(
  {broadcastStarted, activity}: ScreenAssistantSessionState,
  startedAt: number,
  draftCount: number,
): ScreenAssistantLiveActivityProps {
  const {liveActivityTitle, liveActivityWaiting, live} = screenAssistantCopy
  return {
    sharingState: broadcastStarted ? 'live' : 'waitingForBroadcast',
    activityState: broadcastStarted ? (RENAMED[activity] ?? activity) : 'waiting',
    startedAt,
    primaryText: liveActivityTitle,
    statusText: broadcastStarted ? describeActivity(activity, draftCount) : liveActivityWaiting,
    liveText: live,
    draftCount,
    additionalDraftCount: Math.max(0, draftCount - 1),
  }
}

export interface LiveActivity {
  start(props: ScreenAssistantLiveActivityProps): Promise<{status: string}>
  update(props: ScreenAssistantLiveActivityProps): Promise<{status: string}>
  end(props?: ScreenAssistantLiveActivityProps): Promise<void>
}

/** Live activities exist only on iOS. */
export const liveActivity: LiveActivity = {
  start: async () => ({status: 'unavailable'}),
  update: async () => ({status: 'unavailable'}),
  end: async () => {},
}
