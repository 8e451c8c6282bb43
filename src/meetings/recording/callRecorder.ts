import {getUserFacingMessage} from '@/auth/api/errors'
import {isAiConsentRequiredError} from '@/auth/consent/isAiConsentRequiredError'
import type {ApiFetch} from '@/auth/types'
import type {Note} from '@/data/types'
import {getApiLocale} from '@/i18n/locale'
import type {AnalyticsProperties} from '@/platform/analytics/analytics'
import {createStore} from '@/platform/createStore'
import type {KeyValueStore, Microphone, SoundRecorder} from '@/platform/types'
import {createCallNote, describeCallNoteFailure, toCallNoteLastError} from './callNote'
import {callRecordingCopy} from './copy'
import {type StoredRecording, toRecoveredTarget} from './recordingStorage'
import {createRecordingRecovery} from './recordingRecovery'
import {type CallRecordingState, IDLE_RECORDING_STATE} from './recordingState'
import {
  type CallRecordingTarget,
  getRecordingTargetSource,
  getRecordingTargetWorkspaceId,
  getUploadTitle,
} from './target'

const SILENCE_DB = -45
const SILENCE_MS = 30_000
const LAST_ERROR_KEY = 'tandeo.call-recording.last-error.v1'

export interface CallRecordingDevice {
  now: () => number
  newSessionId: () => string
  storage: KeyValueStore
  recorder: SoundRecorder
  microphone: Pick<Microphone, 'requestPermission' | 'setMode'>
  isInForeground: () => boolean
  /** Null while signed out. */
  getUserId: () => string | null
  requestConsent: () => Promise<boolean>
  apiFetch: ApiFetch
  upsertNote: (note: Note) => void
  markOccurrenceHandled: (occurrenceKey: string) => void
  capture: (event: string, properties: AnalyticsProperties) => void
  log: (text: string, error?: unknown) => void
}

/** Adds the user's answers, so that a retry after a restart sends the same request. */
function withAnswers(
  recording: StoredRecording,
  {target, workspaceId, saveAudio}: CallRecordingState,
): StoredRecording {
  const recoveredTarget = target ? toRecoveredTarget(target) : recording.target
  return {
    ...recording,
    target:
      workspaceId && !recoveredTarget.workspaceId
        ? {...recoveredTarget, workspaceId}
        : recoveredTarget,
    saveAudio: saveAudio ?? undefined,
  }
}

/** Records one call at a time and creates a note from it. */
export function createCallRecorder(device: CallRecordingDevice) {
  const {recorder, log} = device
  const store = createStore(IDLE_RECORDING_STATE)
  const level = createStore<number | undefined>(undefined)
  const recovery = createRecordingRecovery(device)
  const logErrors = (work: Promise<unknown>, text: string) =>
    void work.catch((error: unknown) => log(text, error))
  let isStarting = false
  let isBusy = false
  let silentSince: number | null = null
  /** Incremented when the user's session ends, so that operations started before can detect it. */
  let session = 0
  let sessionUserId: string | null = null
  /** Resolves when the recording interrupted by the end of a session was saved. */
  let ending = Promise.resolve()
  /** Recordings the user has closed. They aren't offered again before the next start. */
  const dismissedSessionIds = new Set<string>()

  function handleAudioLevel(decibels: number | undefined) {
    level.set(decibels)
    const {phase, target, recording} = store.get()
    if (phase === 'recording' && recording && !recorder.isRecording())
      return handleInterruptedRecording(recording)
    if (phase !== 'recording' || target?.kind !== 'event') return void (silentSince = null)
    const now = device.now()
    if (now < target.call.endAt.getTime()) return
    if (decibels !== undefined && decibels > SILENCE_DB) return void (silentSince = null)
    silentSince ??= now
    if (now - silentSince < SILENCE_MS) return
    silentSince = null
    store.change({phase: 'finishPrompt'})
  }

  function failStart(reason: string, errorText: string) {
    device.capture('call recording failed', {reason})
    store.change({phase: 'error', errorKind: 'permission', errorText, recording: null})
  }

  async function record(target: CallRecordingTarget, userId: string) {
    const sessionAtStart = session
    try {
      if (!(await device.requestConsent()) || sessionAtStart !== session) return
      if (!device.isInForeground()) return store.change({target, phase: 'startPrompt'})
      store.change({
        ...IDLE_RECORDING_STATE,
        target,
        workspaceId: store.get().workspaceId,
        phase: 'starting',
      })
      if (target.kind === 'event') device.markOccurrenceHandled(target.call.occurrenceKey)
      const isAllowed = await device.microphone.requestPermission()
      if (sessionAtStart !== session) return
      if (!isAllowed) return failStart('microphone_permission', callRecordingCopy.micPermission)
      await device.microphone.setMode('backgroundRecording')
      const uri = await recorder.start(handleAudioLevel)
      const recording: StoredRecording = {
        uri: uri ?? '',
        startedAt: device.now(),
        sessionId: device.newSessionId(),
        target: toRecoveredTarget(target),
        userId,
      }
      if (sessionAtStart !== session) {
        await recorder.stop()
        return await recorder.remove(recording.uri)
      }
      if (uri) recovery.persistActive(recording)
      device.capture('call recording started', {source: getRecordingTargetSource(target)})
      store.change({phase: 'recording', recording})
    } catch (error) {
      await recorder.stop().catch(() => {})
      if (sessionAtStart !== session) return
      log('Unable to start the call recording', error)
      failStart('start_error', getUserFacingMessage(error, callRecordingCopy.startFailed))
    }
  }

  async function begin(target = store.get().target) {
    const userId = device.getUserId()
    const canBegin = ['idle', 'startPrompt', 'error'].includes(store.get().phase)
    if (!target || !userId || isStarting || isBusy || !canBegin) return
    isStarting = true
    await record(target, userId).finally(() => (isStarting = false))
  }

  const stopAndPersist = (recording: StoredRecording) =>
    recovery.end(recording, store.get().target?.kind === 'recovered')

  /**
   * Called when the recording ended by itself, for example because the headset was disconnected.
   */
  function handleInterruptedRecording(recording: StoredRecording) {
    if (isBusy) return
    isBusy = true
    const sessionAtStart = session
    const ask = (isRecorded: boolean) => {
      isBusy = false
      if (sessionAtStart === session)
        store.change({phase: 'audioSavePrompt', isRecorded, wasCutOff: true})
    }
    stopAndPersist(recording).then(
      () => ask(true),
      (error: unknown) => {
        log('Unable to keep the recording', error)
        ask(false)
      },
    )
  }

  function leaveWorkspace(target: CallRecordingTarget) {
    const {workspaceId: _, ...free} = toRecoveredTarget(target)
    // A manual recording has no title of its own to keep.
    store.change({workspaceId: null, target: target.kind === 'manual' ? target : free})
  }

  async function upload() {
    const {target, recording, saveAudio} = store.get()
    if (!target || !recording || saveAudio === null) return
    const workspaceId = getRecordingTargetWorkspaceId(target) ?? store.get().workspaceId
    isBusy = true
    const sessionAtStart = session
    store.change({phase: 'processing'})
    try {
      const {uri, name, size} = await recorder.open(recording.uri)
      const {callTranscription, ...note} = await createCallNote({
        apiFetch: device.apiFetch,
        uri,
        filename: name,
        sizeBytes: size,
        title: getUploadTitle(target),
        language: getApiLocale(),
        workspaceId: workspaceId ?? undefined,
        saveAudio,
        sessionId: recording.sessionId,
      })
      if (sessionAtStart === session) device.upsertNote(note)
      await recovery.forget(recording)
      if (sessionAtStart !== session) return
      device.capture('call note created', {
        source: getRecordingTargetSource(target),
        sourceDurationSeconds: callTranscription?.sourceDurationSeconds,
        processedDurationSeconds: callTranscription?.processedDurationSeconds,
      })
      store.change({phase: 'success', noteId: note.id, recording: null, isRecorded: false})
    } catch (error) {
      const {kind, text, reason} = describeCallNoteFailure(error)
      const lastError = toCallNoteLastError(error, device.now())
      device.storage.setItem(LAST_ERROR_KEY, JSON.stringify(lastError)).catch(() => {})
      log('[call-note] creation failed', error)
      device.capture('call note creation failed', {reason})
      if (sessionAtStart !== session) return
      store.change({phase: 'error', errorKind: kind, errorText: text})
      const isClosed = lastError.status === 403 || lastError.status === 404
      // The project may have been deleted or closed to this user, so the next attempt creates a
      // note without it.
      if (workspaceId && isClosed && !isAiConsentRequiredError(error)) leaveWorkspace(target)
    } finally {
      isBusy = false
    }
  }

  /** Called with the user's answer whether to save the audio. */
  async function finish(saveAudio: boolean) {
    const {recording, isRecorded} = store.get()
    if (isBusy || !recording) return
    const sessionAtStart = session
    isBusy = true
    store.change({phase: 'processing', saveAudio})
    const answered = withAnswers(recording, store.get())
    try {
      await (isRecorded ? recovery.persistPending(answered) : stopAndPersist(answered))
      if (sessionAtStart === session) store.change({isRecorded: true})
    } catch (error) {
      log('Unable to finish the call recording', error)
      if (sessionAtStart !== session) return
      const errorText = getUserFacingMessage(error, callRecordingCopy.finishFailed)
      return store.change({phase: 'error', errorKind: 'retryable', errorText})
    } finally {
      isBusy = false
    }
    if (sessionAtStart === session) await upload()
  }

  async function discard() {
    const {recording, target, workspaceId} = store.get()
    if (isBusy) return
    isBusy = true
    store.change({phase: 'discarding'})
    try {
      if (target?.kind === 'recovered') await recorder.stopOrphaned()
      await recorder.stop()
    } catch (error) {
      log('Unable to stop discarded call recording cleanly', error)
    }
    if (recording) await recovery.forget(recording)
    isBusy = false
    store.set({...IDLE_RECORDING_STATE, workspaceId})
  }

  /**
   * Closes the sheet. A recording without a note is offered again at the next start, unless it has
   * no speech.
   */
  function reset() {
    const state = store.get()
    const {phase, recording, errorKind, isRecorded} = state
    if (isBusy) return
    if (recording && (phase === 'error' || phase === 'audioSavePrompt')) {
      if (errorKind === 'emptyTranscription')
        logErrors(recovery.forget(recording), 'Unable to delete the recording')
      // Moves to the end of the list, so that the next start offers another recording first.
      else if (isRecorded) void recovery.persistPending(withAnswers(recording, state))
      else logErrors(stopAndPersist(recording), 'Unable to keep the recording')
      dismissedSessionIds.add(recording.sessionId)
    }
    store.set(IDLE_RECORDING_STATE)
  }

  /**
   * Called when the user signs out or the account's data is deleted. The recording is kept until
   * its owner signs in again.
   */
  function endSession() {
    const {recording, isRecorded} = store.get()
    session++
    if (recording && !isRecorded && !isBusy)
      ending = stopAndPersist(recording).catch((error: unknown) =>
        log('Unable to keep the recording', error),
      )
    store.set(IDLE_RECORDING_STATE)
  }

  /** Called at each start and sign-in. Offers a recording from before the app's termination. */
  async function restoreCallRecording() {
    const userId = device.getUserId()
    if (userId !== sessionUserId) endSession()
    sessionUserId = userId
    const sessionAtStart = session
    await ending
    const earlier = await recovery
      .findRecoverable(userId, dismissedSessionIds)
      .catch((error: unknown) => log('Unable to restore the active call recording', error))
    const isCurrent = sessionAtStart === session && userId === device.getUserId()
    // An upload from before the end of the session may still be in progress.
    if (!earlier || !isCurrent || isStarting || isBusy || store.get().phase !== 'idle') return
    const {recording, isRunning} = earlier
    const phase = isRunning ? 'recording' : 'audioSavePrompt'
    store.change({phase, recording, isRecorded: !isRunning, target: recording.target})
    // An earlier upload failed or its response was lost. The user decides when to retry.
    if (!isRunning && recording.saveAudio !== undefined)
      store.change({
        phase: 'error',
        errorKind: 'retryable',
        errorText: callRecordingCopy.processFailed('', '').trim(),
        saveAudio: recording.saveAudio,
      })
  }

  /** Retries with the user's first answer. */
  async function retry() {
    const {saveAudio} = store.get()
    if (saveAudio !== null) return finish(saveAudio)
    log('[CallRecording] Ignored note creation without an explicit save choice.')
  }

  function dismissStartPrompt() {
    const {target} = store.get()
    if (target?.kind === 'event') device.markOccurrenceHandled(target.call.occurrenceKey)
    store.change({target: null, phase: 'idle'})
  }

  async function recordAgain() {
    const {recording, target} = store.get()
    if (recording) await recovery.forget(recording)
    await begin(target)
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    level,
    begin,
    /** Starts a recording without a calendar event. Ignored while another is in progress. */
    beginManual: () => {
      if (store.get().phase === 'idle') void begin({kind: 'manual'})
    },
    ask: (target: CallRecordingTarget) => store.change({target, phase: 'startPrompt'}),
    /** Switches between the recording and the questions at its end. */
    goTo: (phase: 'recording' | 'finishPrompt' | 'audioSavePrompt') => store.change({phase}),
    chooseWorkspace: (workspaceId: string | null) => store.change({workspaceId}),
    finish,
    discard,
    reset,
    retry,
    recordAgain,
    dismissStartPrompt,
    endSession,
    restoreCallRecording,
  }
}

export type CallRecorder = ReturnType<typeof createCallRecorder>
