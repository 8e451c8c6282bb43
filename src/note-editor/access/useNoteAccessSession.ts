import {useEffect, useRef, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Note} from '@/data/types'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {createNoteAccessPoller, type PolledNote} from './noteAccessPoller'
import {
  canEditNoteAccessSession,
  applyNoteToAccessSession,
  getNoteAccessMode,
  getNoteAccessRole,
} from './noteAccessSession'

interface OpenNote extends Omit<PolledNote, 'userId' | 'apiFetch' | 'renewToken'> {
  /** Collaborators in the note's local record. */
  collaborators: Note['collaborators']
}

/** Polls the user's access to the open note. Returns their role, whether they may edit, and the editor's mode. */
export function useNoteAccessSession({collaborators, ...note}: OpenNote) {
  const {user, apiFetch, getRealtimeAccessToken} = useAuth()
  const polledNote = {
    ...note,
    userId: user?.id ?? '',
    apiFetch,
    renewToken: getRealtimeAccessToken,
  }
  const [poller] = useState(() =>
    createNoteAccessPoller(polledNote, {clock: systemClock, appState}),
  )
  useEffect(() => poller.setNote(polledNote))
  useEffect(() => () => poller.stop(), [poller])
  // Check access again after reconnecting, so that the note becomes editable immediately.
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  useEffect(
    () => subscribeRealtime('connect', () => void poller.refresh()),
    [poller, subscribeRealtime],
  )
  // The record is updated whenever a collaborator's role changes, so check access then instead of waiting for the next
  // poll.
  const roles = collaborators?.map(({userId, role}) => `${userId} ${role}`).join()
  const knownRoles = useRef(roles)
  useEffect(() => {
    if (knownRoles.current === roles) return
    knownRoles.current = roles
    void poller.refresh()
  }, [poller, roles])

  // Never returns the state of a previous note or user, not even for one frame.
  const state = applyNoteToAccessSession(
    useSyncExternalStore(poller.subscribe, poller.get),
    polledNote,
  )
  return {
    state,
    refresh: poller.refresh,
    accept: poller.accept,
    reject: poller.reject,
    mode: getNoteAccessMode(state),
    role: getNoteAccessRole(state),
    canEdit: note.draft || canEditNoteAccessSession(state),
  }
}
