import {getHttpStatus} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import type {AppStateSource, Clock} from '@/platform/types'
import {sharingCopy} from '../sharing/copy'
import {normalizeShareAccess, type ShareAccess} from '../sharing/shareAccess'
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
const ANSWER_LIMIT_MS = 12_000

/** What is known of the open note without asking. */
export interface OpenNoteFacts {
  noteId: string
  userId: string
  /** The editor is on the screen. */
  visible: boolean
  /** Never saved, so that the service doesn't know it. */
  draft: boolean
  knownShared: boolean
  isOwner: boolean
  apiFetch: ApiFetch
  /** Gets a new token where the old one has run out. */
  renewToken: () => Promise<unknown>
}

/** Asks the service again and again who may do what in the open note, while it can be shared. */
export function createNoteAccessPoller(
  first: OpenNoteFacts,
  {clock, appState}: {clock: Clock; appState: AppStateSource},
) {
  let facts = first
  const session = createStore<NoteAccessSession>(createNoteAccessSession(first))
  let request: AbortController | undefined
  let polling: {noteId: string; userId: string; apiFetch: ApiFetch; stop: () => void} | undefined

  const isEnabled = () =>
    !facts.draft &&
    facts.visible &&
    facts.noteId !== '' &&
    facts.userId !== '' &&
    (!facts.isOwner || session.get().knownShared)

  async function refresh() {
    request?.abort()
    if (!isEnabled()) return
    const {noteId, apiFetch} = facts
    const current = new AbortController()
    request = current
    const asked = startNoteAccessRequest(session.get())
    session.set(asked)

    /** Whatever ends the request first decides; what comes after that is dropped. */
    const settle = (next: (session: NoteAccessSession) => NoteAccessSession) => {
      if (current.signal.aborted) return
      publish(next(session.get()))
      current.abort()
    }
    const limit = clock.setTimeout(
      () => settle(open => failNoteAccessRequest(open, asked)),
      ANSWER_LIMIT_MS,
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
        // Whoever only types sends nothing else that would renew it, and must not be stopped by that.
        await facts.renewToken()
        return ask()
      })
      const access = normalizeShareAccess(reply, sharingCopy.member)
      settle(open => resolveNoteAccessRequest(open, asked, access))
    } catch (error) {
      settle(open => failNoteAccessRequest(open, asked, getHttpStatus(error)))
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

  /** Polls for this note, user and session, or not at all. */
  function adjustPolling() {
    const {noteId, userId, apiFetch} = facts
    const isRight =
      polling?.noteId === noteId && polling.userId === userId && polling.apiFetch === apiFetch
    if (isEnabled() ? isRight : !polling) return
    polling?.stop()
    polling = undefined
    if (!isEnabled()) return
    // Known before the first question goes out, which comes back here with its answer.
    polling = {noteId, userId, apiFetch, stop: () => {}}
    polling.stop = startPolling()
  }

  function publish(next: NoteAccessSession) {
    session.set(next)
    adjustPolling()
  }

  const takeOver = (next: (session: NoteAccessSession) => NoteAccessSession) => {
    if (!facts.visible) return
    request?.abort()
    publish(next(session.get()))
  }

  return {
    get: session.get,
    subscribe: session.subscribe,
    setNote(next: OpenNoteFacts) {
      facts = next
      publish(applyNoteToAccessSession(session.get(), next))
    },
    /** Ends when the question has been settled, and never fails. */
    refresh,
    /** For an access that the sharing sheet has read. */
    accept: (access: ShareAccess) => takeOver(open => acceptNoteAccess(open, access)),
    /** For a failure that the sharing sheet has met. */
    reject: (error: unknown) =>
      takeOver(open => {
        const asked = startNoteAccessRequest(open)
        return failNoteAccessRequest(asked, asked, getHttpStatus(error))
      }),
    stop() {
      polling?.stop()
      polling = undefined
    },
  }
}
