import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'
import type {RealtimeActivityKind} from '@/voice/realtime/realtimeDialogue'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'
import type {ScreenAssistantBridge, ScreenAssistantCapture} from './bridge'
import {screenAssistantCopy} from './copy'
import {
  type LiveActivity,
  makeLiveActivityProps,
  type ScreenAssistantLiveActivityProps,
} from './liveActivity'
import {
  completeScreenAssistantTurn,
  enqueueScreenAssistantTurn,
  initialScreenAssistantSessionState,
  initialScreenAssistantTurnQueueState,
  reduceScreenAssistantSession,
  type ScreenAssistantSessionEvent,
  type ScreenAssistantSessionState,
  type ScreenAssistantTurnDecision,
  startQueuedScreenAssistantTurn,
} from './state'

const SCREEN_STATUS_POLL_MS = 700
const BROADCAST_START_TIMEOUT_MS = 60_000
const SCREEN_CAPTURE_TIMEOUT_MS = 6500
/** How long the row shows a failed screenshot or a created draft. */
const CAPTURE_MISS_RESUME_MS = 1600
const DRAFT_UNDERSTOOD_RESUME_MS = 2500
/** Time for the native module to finish recording before its files are deleted. */
const CLEANUP_DELAY_MS = 2500

export type ScreenVoice = Pick<
  SmartCaptureVoiceControls,
  'startRecording' | 'stopRecording' | 'cancelRecording' | 'submitInputImageResponse'
>

interface ScreenSessionDevice {
  clock: Clock
  newId: () => string
  bridge: ScreenAssistantBridge | null
  liveActivity: LiveActivity
}

interface ScreenSessionView {
  session: ScreenAssistantSessionState
  /** Increases when the system's recording prompt must open. */
  openRequest: number
  hasNoLiveActivity: boolean
}

/** Returns the message for errors that the user can fix, and a general one for all others. */
export function toScreenAssistantErrorCopy(error: unknown): string {
  const {buildUnavailable, unavailableMessage, sessionError} = screenAssistantCopy
  const message = error instanceof Error ? error.message : error
  return (
    [buildUnavailable, unavailableMessage].find(explained => explained === message) ?? sessionError
  )
}

export const isMatchingScreenAssistantCapture = (
  capture: ScreenAssistantCapture,
  sessionId: string,
  requestId: string,
  fulfilledRequestId: string | null,
): boolean =>
  capture.sessionId === sessionId &&
  capture.requestId === requestId &&
  capture.requestId !== fulfilledRequestId

const ignoreErrors = (work: Promise<unknown>) => work.then(ignore, ignore)
const ignore = () => {}

/**
 * Session in which the user shares the screen and speaks. After each pause in speech the model
 * receives a current screenshot.
 */
export function createScreenAssistantSession({
  clock,
  newId,
  bridge,
  liveActivity,
}: ScreenSessionDevice) {
  const view = createStore<ScreenSessionView>({
    session: initialScreenAssistantSessionState,
    openRequest: 0,
    hasNoLiveActivity: false,
  })
  /** Set by `start`. */
  let voice!: ScreenVoice
  let isDisposed = false
  let sessionId: string | null = null
  let isBroadcasting = false
  /** The screenshot request in flight. */
  let request: {id: string} | null = null
  let fulfilledRequestId: string | null = null
  let turns = initialScreenAssistantTurnQueueState
  /** Whether a draft was created since the model's last response. */
  let hasNewDraft = false
  let draftCount = 0
  let hasLiveActivity = false
  let pollTimer: unknown
  let broadcastTimer: unknown
  let missTimer: unknown
  let draftTimer: unknown

  const getSession = () => view.get().session

  function dispatch(event: ScreenAssistantSessionEvent) {
    if (isDisposed) return
    const before = getSession()
    const session = reduceScreenAssistantSession(before, event)
    if (session === before) return
    view.change({session})
    if (session.phase !== before.phase) handlePhaseChange(session.phase)
    updateLiveActivity()
  }

  function handlePhaseChange(phase: ScreenAssistantSessionState['phase']) {
    clock.clearTimeout(broadcastTimer)
    if (phase === 'awaitingBroadcast') {
      broadcastTimer = clock.setTimeout(() => void fail(null), BROADCAST_START_TIMEOUT_MS)
      void poll()
    }
    if (phase === 'stopped' || phase === 'error') clock.clearTimeout(pollTimer)
  }

  // Live activity

  const describe = () => {
    const session = getSession()
    return makeLiveActivityProps(session, session.sharingStartedAtMs ?? clock.now(), draftCount)
  }

  function updateLiveActivity() {
    if (!hasLiveActivity || !getSession().broadcastStarted) return
    void liveActivity.update(describe()).then(({status}) => {
      if (isDisposed || status !== 'unavailable') return
      hasLiveActivity = false
      view.change({hasNoLiveActivity: true})
    }, ignore)
  }

  async function endScreenAssistantLiveActivity(last?: ScreenAssistantLiveActivityProps) {
    hasLiveActivity = false
    await ignoreErrors(liveActivity.end(last))
  }

  // End of the session

  /**
   * Resets the state and ends screen sharing. `asksToStop` is false if the system has already
   * stopped it.
   */
  async function endSharing(asksToStop: boolean) {
    request = null
    fulfilledRequestId = null
    isBroadcasting = false
    hasNewDraft = false
    turns = initialScreenAssistantTurnQueueState
    clock.clearTimeout(missTimer)
    clock.clearTimeout(draftTimer)
    const id = sessionId
    sessionId = null
    if (!bridge || !id) return
    const cleanUp = () => ignoreErrors(bridge.cleanup(id))
    if (!asksToStop) return cleanUp()
    await ignoreErrors(bridge.requestStop(id))
    clock.setTimeout(() => void cleanUp(), CLEANUP_DELAY_MS)
  }

  async function disconnectScreenAssistant() {
    await endSharing(true)
    await ignoreErrors(voice.cancelRecording())
    await endScreenAssistantLiveActivity()
  }

  async function fail(error: unknown) {
    await disconnectScreenAssistant()
    dispatch({type: 'failed', error: toScreenAssistantErrorCopy(error)})
  }

  // Screen sharing

  async function prepare() {
    const {buildUnavailable, unavailableMessage} = screenAssistantCopy
    if (!bridge) throw new Error(buildUnavailable)
    if (bridge.simulatorUnsupported) throw new Error(unavailableMessage)
    const {status} = await liveActivity.start(describe())
    if (isDisposed) return endScreenAssistantLiveActivity()
    hasLiveActivity = status === 'active'
    view.change({hasNoLiveActivity: status === 'unavailable'})

    await voice.startRecording()
    if (isDisposed) return
    dispatch({type: 'voiceConnected'})
    const prepared = await bridge.prepareSession()
    if (prepared.simulatorUnsupported || !prepared.sessionId) throw new Error(unavailableMessage)
    // The session ended while the native module was preparing.
    if (isDisposed || getSession().phase !== 'awaitingBroadcast') {
      return ignoreErrors(bridge.cleanup(prepared.sessionId))
    }
    sessionId = prepared.sessionId
    view.change({openRequest: view.get().openRequest + 1})
  }

  async function updateBroadcastStatus(id: string) {
    const {state, error} = await bridge!.getStatus(id)
    if (id !== sessionId) return
    if (state === 'error') throw new Error(error)
    if (state === 'stopped') {
      await endSharing(false)
      await ignoreErrors(voice.cancelRecording())
      await endScreenAssistantLiveActivity()
      dispatch({type: 'stopped'})
    }
    if (state === 'broadcasting' && !isBroadcasting) {
      isBroadcasting = true
      dispatch({type: 'broadcastStarted', startedAtMs: clock.now()})
      applyTurnDecision(startQueuedScreenAssistantTurn(turns))
    }
  }

  async function poll() {
    const id = sessionId
    try {
      if (id) await updateBroadcastStatus(id)
    } catch (error) {
      if (id === sessionId) return fail(error)
    }
    const {phase} = getSession()
    if (isDisposed || (phase !== 'awaitingBroadcast' && phase !== 'active')) return
    pollTimer = clock.setTimeout(() => void poll(), SCREEN_STATUS_POLL_MS)
  }

  // Speech turns

  function applyTurnDecision({state, shouldStart}: ScreenAssistantTurnDecision) {
    turns = state
    if (shouldStart) clock.setTimeout(() => void showScreen(), 0)
  }
  const finishTurn = () => applyTurnDecision(completeScreenAssistantTurn(turns))

  async function showScreen() {
    if (!sessionId || !isBroadcasting || request) {
      turns = {active: false, queued: true}
      return
    }
    const currentRequest = {id: newId()}
    request = currentRequest
    try {
      await sendScreenCapture(sessionId, currentRequest.id, () => request === currentRequest)
    } catch (error) {
      if (request !== currentRequest) return
      console.warn('[Screen assistant]', error)
      request = null
      dispatch({type: 'captureTimedOut', requestId: currentRequest.id})
      clock.clearTimeout(missTimer)
      missTimer = clock.setTimeout(() => {
        dispatch({type: 'resumeWatching'})
        finishTurn()
      }, CAPTURE_MISS_RESUME_MS)
    }
  }

  async function sendScreenCapture(screen: string, requestId: string, isWanted: () => boolean) {
    const captureRequest = [screen, requestId, SCREEN_CAPTURE_TIMEOUT_MS] as const
    await bridge!.requestCapture(...captureRequest)
    if (!isWanted()) return
    dispatch({type: 'turnCommitted', requestId})
    const capture = await bridge!.awaitCapture(...captureRequest)
    if (!isWanted()) return
    if (!capture) throw new Error('The screen was not seen in time')
    if (!isMatchingScreenAssistantCapture(capture, screen, requestId, fulfilledRequestId)) {
      throw new Error('The frames answer another request')
    }
    const frames = capture.frames.map(({mimeType, base64}) => `data:${mimeType};base64,${base64}`)
    if (!voice.submitInputImageResponse(frames, requestId)) {
      throw new Error('The model can’t look now')
    }
    fulfilledRequestId = requestId
    request = null
    dispatch({type: 'frameSent', requestId})
  }

  function handleResponseDone() {
    if (hasNewDraft) {
      hasNewDraft = false
      dispatch({type: 'draftUnderstood'})
      clock.clearTimeout(draftTimer)
      draftTimer = clock.setTimeout(
        () => dispatch({type: 'resumeWatching'}),
        DRAFT_UNDERSTOOD_RESUME_MS,
      )
    } else {
      dispatch({type: 'responseDone'})
    }
    finishTurn()
  }

  return {
    get: view.get,
    subscribe: view.subscribe,
    async start(controls: ScreenVoice) {
      voice = controls
      try {
        await prepare()
      } catch (error) {
        if (!isDisposed) await fail(error)
      }
    },
    disconnect: disconnectScreenAssistant,

    /** Stops recording after the model has finished its response. */
    async stop() {
      await endSharing(true)
      await voice.stopRecording().catch(() => ignoreErrors(voice.cancelRecording()))
      await endScreenAssistantLiveActivity(describe())
      dispatch({type: 'stopped'})
    },

    handleToolCall(name: string) {
      if (['createTask', 'createEvent', 'createNote'].includes(name)) hasNewDraft = true
    },

    handleActivity(kind: RealtimeActivityKind) {
      if (kind === 'turnCommitted') {
        applyTurnDecision(enqueueScreenAssistantTurn(turns, sessionId !== null && isBroadcasting))
      } else if (kind === 'responseDone') {
        handleResponseDone()
      } else {
        dispatch({type: kind})
      }
    },

    handleVoiceError(error: string) {
      if (getSession().phase === 'error') return
      dispatch({type: 'failed', error})
      void disconnectScreenAssistant()
    },

    setDraftCount(count: number) {
      draftCount = count
      updateLiveActivity()
    },

    /** Called when the session's row is unmounted. */
    dispose() {
      isDisposed = true
      clock.clearTimeout(broadcastTimer)
      clock.clearTimeout(pollTimer)
      void disconnectScreenAssistant()
    },
  }
}
