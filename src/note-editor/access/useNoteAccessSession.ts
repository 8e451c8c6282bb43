import {useEffect, useRef, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Note} from '@/data/types'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {createNoteAccessPoller, type OpenNoteFacts} from './noteAccessPoller'
import {
  canEditNoteAccessSession,
  applyNoteToAccessSession,
  getNoteAccessMode,
  getNoteAccessRole,
} from './noteAccessSession'

interface OpenNote extends Omit<OpenNoteFacts, 'userId' | 'apiFetch' | 'renewToken'> {
  /** As the note's record has it on this device. */
  collaborators: Note['collaborators']
}

/** Who the user is in the open note: how it is edited, and whether it may be. */
export function useNoteAccessSession({collaborators, ...note}: OpenNote) {
  const {user, apiFetch, getRealtimeAccessToken} = useAuth()
  const facts = {
    ...note,
    userId: user?.id ?? '',
    apiFetch,
    renewToken: getRealtimeAccessToken,
  }
  const [checks] = useState(() => createNoteAccessPoller(facts, {clock: systemClock, appState}))
  useEffect(() => checks.setNote(facts))
  useEffect(() => () => checks.stop(), [checks])
  // Who was stopped by a lost connection goes on writing as soon as it is back.
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  useEffect(
    () => subscribeRealtime('connect', () => void checks.refresh()),
    [checks, subscribeRealtime],
  )
  // The record comes with each change of somebody's role, long before the next question is due.
  const roles = collaborators?.map(({userId, role}) => `${userId} ${role}`).join()
  const knownRoles = useRef(roles)
  useEffect(() => {
    if (knownRoles.current === roles) return
    knownRoles.current = roles
    void checks.refresh()
  }, [checks, roles])

  // What was learnt of another note or by another user is never shown, not even for one frame.
  const state = applyNoteToAccessSession(useSyncExternalStore(checks.subscribe, checks.get), facts)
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
