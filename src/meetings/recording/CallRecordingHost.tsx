import {useRouter} from 'expo-router'
import {useEffect, useRef, useState, useSyncExternalStore} from 'react'
import {useAiConsent} from '@/auth/consent/context'
import {isSomebodySignedIn, useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Note} from '@/data/types'
import {useCompleteTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {appState} from '@/platform/appState'
import {useKeepAwake} from '@/platform/keepAwake'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useLatestFunctions} from '@/ui/useLatestFunctions'
import {connectAppRecorder} from './appRecorder'
import {CallRecordingIndicator} from './CallRecordingIndicator'
import {CallRecordingSheet} from './CallRecordingSheet'
import type {CallOccurrence} from './calls'
import {setManualCallRecordingListener} from './manualRequests'
import {useCallStartNotifications, useHandledOccurrences} from './useCallStartNotifications'

const KEEP_AWAKE_PHASES = new Set([
  'recording',
  'finishPrompt',
  'audioSavePrompt',
  'discarding',
  'processing',
])
/** Phases in which the next call's prompt may replace the sheet's content. */
const REPLACEABLE_PHASES = new Set(['idle', 'startPrompt', 'success', 'error'])
/** After a notification has opened the app, the microphone isn't available immediately. */
const START_DELAY_MS = 250
const NO_EVENTS: never[] = []

export function CallRecordingHost() {
  const router = useRouter()
  const {apiFetch, isAuthenticated, isBootstrapping, user} = useAuth()
  const {requestVoiceConsent} = useAiConsent()
  // Separate selectors, because this component is always mounted and most edits don't affect it.
  const events = useDataSelector(data => data.events)
  const workspaces = useDataSelector(data => data.workspaces)
  const upsertNote = useDataSelector(data => data.upsertNote)
  const userId = isAuthenticated ? (user?.id ?? null) : null
  const completeTutorialAction = useCompleteTutorialAction()
  const occurrences = useHandledOccurrences()
  const {markOccurrenceHandled} = occurrences
  const recorderHost = useLatestFunctions({
    getUserId: () => userId,
    requestConsent: () => requestVoiceConsent({voiceMode: 'callRecording'}),
    apiFetch,
    upsertNote(note: Note) {
      upsertNote(note)
      completeTutorialAction('meeting')
    },
    markOccurrenceHandled,
  })
  const [recording] = useState(() => connectAppRecorder(recorderHost))
  const state = useSyncExternalStore(recording.subscribe, recording.get, recording.get)
  const {phase} = state
  useKeepAwake('tandeo-call-recording', KEEP_AWAKE_PHASES.has(phase))

  const pendingCall = useRef<CallOccurrence | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const startPending = useLatestCallback(() => {
    if (!pendingCall.current || appState.get() !== 'active') return
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      const call = pendingCall.current
      pendingCall.current = null
      if (call) void recording.begin({kind: 'event', call})
    }, START_DELAY_MS)
  })
  useCallStartNotifications(
    isAuthenticated ? events : NO_EVENTS,
    occurrences,
    (call, isToStart) => {
      const current = recording.get().phase
      if (!REPLACEABLE_PHASES.has(current)) return markOccurrenceHandled(call.occurrenceKey)
      // A failed upload is offered again at the next start.
      if (current === 'success' || current === 'error') recording.reset()
      if (!isToStart) return recording.ask({kind: 'event', call})
      pendingCall.current = call
      startPending()
    },
  )
  useEffect(() => {
    const stop = appState.subscribe(startPending)
    return () => {
      stop()
      clearTimeout(timer.current)
    }
  }, [startPending])

  useEffect(() => {
    if (isBootstrapping) return
    void recording.restoreCallRecording()
    return userId ? setManualCallRecordingListener(recording.beginManual) : undefined
  }, [recording, userId, isBootstrapping])
  useEffect(
    () => () => {
      if (!isSomebodySignedIn()) recording.endSession()
    },
    [recording],
  )

  function openNote() {
    const {noteId} = recording.get()
    recording.reset()
    // `dismissTo` avoids a second tab navigator on top of the first.
    router.dismissTo({pathname: '/notes', params: noteId ? {openNoteId: noteId} : {}})
  }
  return (
    <>
      {phase === 'recording' && state.recording && (
        <CallRecordingIndicator
          level={recording.level}
          startedAt={state.recording.startedAt}
          onRequestStop={() => recording.goTo('finishPrompt')}
        />
      )}
      <CallRecordingSheet
        state={state}
        recording={recording}
        workspaces={workspaces}
        onOpenNote={openNote}
      />
    </>
  )
}
