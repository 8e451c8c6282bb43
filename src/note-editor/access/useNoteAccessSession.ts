import {useEffect, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {createNoteAccessChecks, type OpenNoteFacts} from './noteAccessChecks'
import {
  canEditNoteAccessSession,
  followNoteFacts,
  getNoteAccessMode,
  getNoteAccessRole,
} from './noteAccessSession'

/** Who the user is in the open note: how it is edited, and whether it may be. */
export function useNoteAccessSession(note: Omit<OpenNoteFacts, 'userId' | 'apiFetch'>) {
  const {user, apiFetch} = useAuth()
  const facts = {...note, userId: user?.id ?? '', apiFetch}
  const [checks] = useState(() => createNoteAccessChecks(facts, {clock: systemClock, appState}))
  useEffect(() => checks.follow(facts))
  useEffect(() => () => checks.stop(), [checks])

  // What was learnt of another note or by another user is never shown, not even for one frame.
  const state = followNoteFacts(useSyncExternalStore(checks.subscribe, checks.get), facts)
  return {
    state,
    refresh: checks.refresh,
    accept: checks.accept,
    reject: checks.reject,
    mode: getNoteAccessMode(state),
    role: getNoteAccessRole(state),
    canEdit: note.draft || canEditNoteAccessSession(state),
  }
}
