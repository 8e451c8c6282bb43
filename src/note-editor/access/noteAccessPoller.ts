import {getHttpStatus} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import type {AppStateSource, Clock} from '@/platform/types'
import type {ShareAccess} from '../sharing/shareAccess'
import {normalizeAccess} from '../sharing/shareApi'
import {
  acceptNoteAccess,
  createNoteAccessSession,
  failNoteAccessRequest,
  applyNoteToAccessSession,
  type NoteAccessSession,
  resolveNoteAccessRequest,
  startNoteAccessRequest,
} from './noteAccessSession'

const POLL_INTERVAL_MS = 30_000
const REQUEST_TIMEOUT_MS = 12_000

/** The open note and its user, as known on this device. */
export interface PolledNote {
  noteId: string
  userId: string
  /** Whether the editor is visible. */
  visible: boolean
  /** Whether the note is a draft, which the service doesn't have. */
  draft: boolean
  knownShared: boolean
  isOwner: boolean
  apiFetch: ApiFetch
  /** Renews an expired access token. */
  renewToken: () => Promise<unknown>
}

/** Polls the user's permissions for the open note while it can be shared. */
export function createNoteAccessPoller(
  first: PolledNote,
  {clock, appState}: {clock: Clock; appState: AppStateSource},
) {
  let note = first
  const session = createStore<NoteAccessSession>(createNoteAccessSession(first))
  let request: AbortController | undefined
  let polling: {noteId: string; userId: string; apiFetch: ApiFetch; stop: () => void} | undefined

  const isEnabled = () =>
    !note.draft &&
    note.visible &&
    note.noteId !== '' &&
    note.userId !== '' &&
    (!note.isOwner || session.get().knownShared)

  async function refresh() {
    request?.abort()
    if (!isEnabled()) return
    const {noteId, apiFetch} = note
    const current = new AbortController()
    request = current
    const startedSession = startNoteAccessRequest(session.get())
    session.set(startedSession)

    /** Applies the first result of the request: the answer, an error or the timeout. Later ones are ignored. */
    const settle = (next: (session: NoteAccessSession) => NoteAccessSession) => {
      if (current.signal.aborted) return
      publish(next(session.get()))
      current.abort()
    }
    const limit = clock.setTimeout(
      () => settle(open => failNoteAccessRequest(open, startedSession)),
      REQUEST_TIMEOUT_MS,
    )
    current.signal.addEventListener('abort', () => clock.clearTimeout(limit))
    const ask = () =>
      apiFetch(`/note-sharing/access/${encodeURIComponent(noteId)}`, {
        signal: current.signal,
        preserveSessionOnUnauthorized: true,
      })
    try {
      const reply = await ask().catch(async (error: unknown) => {
        if (getHttpStatus(error) !== 401) throw error
        // Typing sends no other request that would renew the token. Without this, an expired token would make the note
        // read-only.
        await note.renewToken()
        return ask()
      })
      const access = normalizeAccess(reply)
      settle(open => resolveNoteAccessRequest(open, startedSession, access))
    } catch (error) {
      settle(open => failNoteAccessRequest(open, startedSession, getHttpStatus(error)))
    }
  }

  function startPolling() {
    const ask = () => void refresh()
    let timer = clock.setTimeout(poll, POLL_INTERVAL_MS)
    function poll() {
      timer = clock.setTimeout(poll, POLL_INTERVAL_MS)
      if (appState.get() === 'active') ask()
    }
    const stopListening = appState.subscribe(state => state === 'active' && ask())
    ask()
    return () => {
      clock.clearTimeout(timer)
      stopListening()
      request?.abort()
    }
  }

  /** Starts, restarts or stops polling, depending on the current note, user and session. */
  function adjustPolling() {
    const {noteId, userId, apiFetch} = note
    const isCurrent =
      polling?.noteId === noteId && polling.userId === userId && polling.apiFetch === apiFetch
    if (isEnabled() ? isCurrent : !polling) return
    polling?.stop()
    polling = undefined
    if (!isEnabled()) return
    // Set before the first request, because its result calls `adjustPolling` again.
    polling = {noteId, userId, apiFetch, stop: () => {}}
    polling.stop = startPolling()
  }

  function publish(next: NoteAccessSession) {
    session.set(next)
    adjustPolling()
  }

  const applyExternalResult = (next: (session: NoteAccessSession) => NoteAccessSession) => {
    if (!note.visible) return
    request?.abort()
    publish(next(session.get()))
  }

  return {
    get: session.get,
    subscribe: session.subscribe,
    setNote(next: PolledNote) {
      note = next
      publish(applyNoteToAccessSession(session.get(), next))
    },
    /** Requests the current permissions. Resolves when the request has ended, and never rejects. */
    refresh,
    /** Applies permissions that the sharing sheet has loaded. */
    accept: (access: ShareAccess) => applyExternalResult(open => acceptNoteAccess(open, access)),
    /** Applies an error that the sharing sheet has received. */
    reject: (error: unknown) =>
      applyExternalResult(open => {
        const startedSession = startNoteAccessRequest(open)
        return failNoteAccessRequest(startedSession, startedSession, getHttpStatus(error))
      }),
    stop() {
      polling?.stop()
      polling = undefined
    },
  }
}
