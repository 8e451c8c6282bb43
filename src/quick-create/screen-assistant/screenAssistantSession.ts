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
/** How long the row says that the screen could not be seen, or what was made of it. */
const CAPTURE_MISS_RESUME_MS = 1600
const DRAFT_UNDERSTOOD_RESUME_MS = 2500
/** The native side ends its recording before its files go. */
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
  /** Rises when the system is to ask what may be seen. */
  openRequest: number
  hasNoLiveActivity: boolean
}

/** Failures that the user can do something about; all others read the same. */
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

const quietly = (work: Promise<unknown>) => work.then(ignore, ignore)
const ignore = () => {}

/**
 * The user shows the screen and says what to make of it: each time they pause, the model gets to see
 * the screen as it is at that moment.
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
  /** Known from the start on. */
  let voice!: ScreenVoice
  let isGone = false
  let sessionId: string | null = null
  let isBroadcasting = false
  /** The look at the screen that is being waited for. */
  let request: {id: string} | null = null
  let fulfilledRequestId: string | null = null
  let turns = initialScreenAssistantTurnQueueState
  /** Since the model's last answer. */
  let hasNewDraft = false
  let draftCount = 0
  let hasLiveActivity = false
  let pollTimer: unknown
  let broadcastTimer: unknown
  let missTimer: unknown
  let draftTimer: unknown

  const getSession = () => view.get().session

  function send(event: ScreenAssistantSessionEvent) {
    if (isGone) return
    const before = getSession()
    const session = reduceScreenAssistantSession(before, event)
    if (session === before) return
    view.change({session})
    if (session.phase !== before.phase) followPhase(session.phase)
    updateLiveActivity()
  }

  function followPhase(phase: ScreenAssistantSessionState['phase']) {
    clock.clearTimeout(broadcastTimer)
    if (phase === 'awaitingBroadcast') {
      broadcastTimer = clock.setTimeout(() => void fail(null), BROADCAST_START_TIMEOUT_MS)
      void poll()
    }
    if (phase === 'stopped' || phase === 'error') clock.clearTimeout(pollTimer)
  }

  // What the system shows of the session

  const describe = () => {
    const session = getSession()
    return makeLiveActivityProps(session, session.sharingStartedAtMs ?? clock.now(), draftCount)
  }

  function updateLiveActivity() {
    if (!hasLiveActivity || !getSession().broadcastStarted) return
    void liveActivity.update(describe()).then(({status}) => {
      if (isGone || status !== 'unavailable') return
      hasLiveActivity = false
      view.change({hasNoLiveActivity: true})
    }, ignore)
  }

  async function endLiveActivity(last?: ScreenAssistantLiveActivityProps) {
    hasLiveActivity = false
    await quietly(liveActivity.end(last))
  }

  // The end

  /** Forgets what was asked and lets the screen go. */
  async function release(asksToStop: boolean) {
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
    const cleanUp = () => quietly(bridge.cleanup(id))
    if (!asksToStop) return cleanUp()
    await quietly(bridge.requestStop(id))
    clock.setTimeout(() => void cleanUp(), CLEANUP_DELAY_MS)
  }

  async function disconnect() {
    await release(true)
    await quietly(voice.cancelRecording())
    await endLiveActivity()
  }

  async function fail(error: unknown) {
    await disconnect()
    send({type: 'failed', error: toScreenAssistantErrorCopy(error)})
  }

  // The screen

  async function prepare() {
    const {buildUnavailable, unavailableMessage} = screenAssistantCopy
    if (!bridge) throw new Error(buildUnavailable)
    if (bridge.simulatorUnsupported) throw new Error(unavailableMessage)
    const {status} = await liveActivity.start(describe())
    if (isGone) return endLiveActivity()
    hasLiveActivity = status === 'active'
    view.change({hasNoLiveActivity: status === 'unavailable'})

    await voice.startRecording()
    if (isGone) return
    send({type: 'voiceConnected'})
    const prepared = await bridge.prepareSession()
    if (prepared.simulatorUnsupported || !prepared.sessionId) throw new Error(unavailableMessage)
    // Nobody waits for it any more.
    if (isGone || getSession().phase !== 'awaitingBroadcast') {
      return quietly(bridge.cleanup(prepared.sessionId))
    }
    sessionId = prepared.sessionId
    view.change({openRequest: view.get().openRequest + 1})
  }

  async function followBroadcast(id: string) {
    const {state, error} = await bridge!.getStatus(id)
    if (id !== sessionId) return
    if (state === 'error') throw new Error(error)
    if (state === 'stopped') {
      await release(false)
      await quietly(voice.cancelRecording())
      await endLiveActivity()
      send({type: 'stopped'})
    }
    if (state === 'broadcasting' && !isBroadcasting) {
      isBroadcasting = true
      send({type: 'broadcastStarted', startedAtMs: clock.now()})
      followTurns(startQueuedScreenAssistantTurn(turns))
    }
  }

  async function poll() {
    const id = sessionId
    try {
      if (id) await followBroadcast(id)
    } catch (error) {
      if (id === sessionId) return fail(error)
    }
    const {phase} = getSession()
    if (isGone || (phase !== 'awaitingBroadcast' && phase !== 'active')) return
    pollTimer = clock.setTimeout(() => void poll(), SCREEN_STATUS_POLL_MS)
  }

  // What the user says

  function followTurns({state, shouldStart}: ScreenAssistantTurnDecision) {
    turns = state
    if (shouldStart) clock.setTimeout(() => void showScreen(), 0)
  }
  const finishTurn = () => followTurns(completeScreenAssistantTurn(turns))

  async function showScreen() {
    if (!sessionId || !isBroadcasting || request) {
      turns = {active: false, queued: true}
      return
    }
    const mine = {id: newId()}
    request = mine
    try {
      await sendScreenCapture(sessionId, mine.id, () => request === mine)
    } catch (error) {
      if (request !== mine) return
      console.warn('[Screen assistant]', error)
      request = null
      send({type: 'captureTimedOut', requestId: mine.id})
      clock.clearTimeout(missTimer)
      missTimer = clock.setTimeout(() => {
        send({type: 'resumeWatching'})
        finishTurn()
      }, CAPTURE_MISS_RESUME_MS)
    }
  }

  async function sendScreenCapture(screen: string, requestId: string, isWanted: () => boolean) {
    const look = [screen, requestId, SCREEN_CAPTURE_TIMEOUT_MS] as const
    await bridge!.requestCapture(...look)
    if (!isWanted()) return
    send({type: 'turnCommitted', requestId})
    const capture = await bridge!.awaitCapture(...look)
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
    send({type: 'frameSent', requestId})
  }

  function endAnswer() {
    if (hasNewDraft) {
      hasNewDraft = false
      send({type: 'draftUnderstood'})
      clock.clearTimeout(draftTimer)
      draftTimer = clock.setTimeout(
        () => send({type: 'resumeWatching'}),
        DRAFT_UNDERSTOOD_RESUME_MS,
      )
    } else {
      send({type: 'responseDone'})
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
        if (!isGone) await fail(error)
      }
    },
    disconnect,

    /** Lets the model finish its answer. */
    async stop() {
      await release(true)
      await voice.stopRecording().catch(() => quietly(voice.cancelRecording()))
      await endLiveActivity(describe())
      send({type: 'stopped'})
    },

    handleToolCall(name: string) {
      if (['createTask', 'createEvent', 'createNote'].includes(name)) hasNewDraft = true
    },

    handleActivity(kind: RealtimeActivityKind) {
      if (kind === 'turnCommitted') {
        followTurns(enqueueScreenAssistantTurn(turns, sessionId !== null && isBroadcasting))
      } else if (kind === 'responseDone') {
        endAnswer()
      } else {
        send({type: kind})
      }
    },

    handleVoiceError(error: string) {
      if (getSession().phase === 'error') return
      send({type: 'failed', error})
      void disconnect()
    },

    setDraftCount(count: number) {
      draftCount = count
      updateLiveActivity()
    },

    /** Its row is gone. */
    dispose() {
      isGone = true
      clock.clearTimeout(broadcastTimer)
      clock.clearTimeout(pollTimer)
      void disconnect()
    },
  }
}
