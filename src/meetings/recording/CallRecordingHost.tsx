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
/** To the next call: a question that nobody has answered, and how the last recording ended. */
const REPLACEABLE_PHASES = new Set(['idle', 'startPrompt', 'success', 'error'])
/** The app that a notification opens needs a moment until it may use the microphone. */
const START_DELAY_MS = 250
const NO_EVENTS: never[] = []

export function CallRecordingHost() {
  const router = useRouter()
  const {apiFetch, isAuthenticated, isBootstrapping, user} = useAuth()
  const {requestVoiceConsent} = useAiConsent()
  // It is there on every screen, and most edits don't concern it.
  const events = useDataSelector(data => data.events)
  const workspaces = useDataSelector(data => data.workspaces)
  const upsertNote = useDataSelector(data => data.upsertNote)
  const userId = isAuthenticated ? (user?.id ?? null) : null
  const completeTutorialAction = useCompleteTutorialAction()
  const occurrences = useHandledOccurrences()
  const {markOccurrenceHandled} = occurrences
  const host = useLatestFunctions({
    getUserId: () => userId,
    requestConsent: () => requestVoiceConsent({voiceMode: 'callRecording'}),
    apiFetch,
    upsertNote(note: Note) {
      upsertNote(note)
      completeTutorialAction('meeting')
    },
    markOccurrenceHandled,
  })
  const [recording] = useState(() => connectAppRecorder(host))
  const state = useSyncExternalStore(recording.subscribe, recording.get, recording.get)
  const {phase} = state
  useKeepAwake('tandeo-call-recording', KEEP_AWAKE_PHASES.has(phase))

  const pending = useRef<CallOccurrence | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const startPending = useLatestCallback(() => {
    if (!pending.current || appState.get() !== 'active') return
    clearTimeout(timer.current)
    timer.current = setTimeout(() => {
      const call = pending.current
      pending.current = null
      if (call) void recording.begin({kind: 'event', call})
    }, START_DELAY_MS)
  })
  useCallStartNotifications(
    isAuthenticated ? events : NO_EVENTS,
    occurrences,
    (call, isToStart) => {
      const current = recording.get().phase
      if (!REPLACEABLE_PHASES.has(current)) return markOccurrenceHandled(call.occurrenceKey)
      // What couldn't be sent is offered again at the next start.
      if (current === 'success' || current === 'error') recording.reset()
      if (!isToStart) return recording.ask({kind: 'event', call})
      pending.current = call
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
    void recording.restore()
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
    // Anything else would put a second frame of tabs above the first.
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
