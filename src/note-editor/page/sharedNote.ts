import {
  applyAwarenessUpdate,
  Awareness,
  encodeAwarenessUpdate,
  modifyAwarenessUpdate,
} from 'y-protocols/awareness'
import * as Y from 'yjs'
import type {Clock} from '@/platform/types'
import {
  type CollaborationCredentials,
  type CollaborationEvents,
  type CollaborationRefusal,
  type CollaborationRequests,
  isCollaborationRefusal,
  isPermanentRefusal,
} from '../kit/collaboration'
import type {NoteCollaborationStatus, NoteCopy} from '../kit/messages'
import {fromBase64, toBase64} from './base64'
import {createSeedUpdate, getSharedTitle} from './sharedDocument'
import {createUnsentEditsSaver} from './unsentEditsSaver'
import {validateCursor} from './validateCursor'

/** Updates are sent in batches, because one request per letter would slow down typing for everybody. */
const BATCH_MS = 100
/** Delay before a retry after an unclear answer. */
const RETRY_MS = 5000
/** After a shorter pause the user counts as still typing the title. */
const TITLE_PAUSE_MS = 1000

/**
 * Other users in the note and their cursors. Changes of the user's own cursor emit no event, because the editor would
 * rerender after every letter.
 */
class PeerAwareness extends Awareness {
  override emit(name: string, args: unknown[]) {
    if (name !== 'change' || args[1] !== 'local') super.emit(name, args)
  }
}

type RequestName = keyof CollaborationRequests

/** The connection to the service. The editor page implements it with Socket.IO, tests with a stub. */
export interface CollaborationSocket {
  /** Rejects when the connection is lost before the answer. */
  request: <Name extends RequestName>(
    name: Name,
    payload: CollaborationRequests[Name]['payload'],
  ) => Promise<CollaborationRequests[Name]['answer'] | CollaborationRefusal>
  /** Reconnects if the service had refused the earlier credentials. */
  setCredentials: (credentials: CollaborationCredentials) => void
  close: () => void
}

export interface CollaborationSocketEvents {
  onConnect: () => void
  onDisconnect: () => void
  /** The service refuses the credentials. */
  onRefuse: () => void
  onEvent: <Name extends keyof CollaborationEvents>(
    name: Name,
    payload: CollaborationEvents[Name],
  ) => void
}

interface SharedNoteOptions {
  noteId: string
  /** Edits that earlier pages couldn't send. */
  unsentEdits: readonly string[]
  /** The app's version of the note, for a shared document that is still empty. */
  seed: {title: string; content: NoteCopy['content']}
  openSocket: (events: CollaborationSocketEvents) => CollaborationSocket
  clock: Clock
  /** Called when the editor page has joined the shared document, and when edit permission may have changed. */
  onReady: () => void
  onStatus: (status: NoteCollaborationStatus) => void
  /** Called when another user has renamed the note. */
  onTitle: (title: string) => void
  /** Whether the document is small enough to be stored after every letter. */
  isSmall: () => boolean
  /** Called with the whole document when edits are unconfirmed, and with null once all are confirmed. */
  onUnsent: (update: string | null) => void
  onEditsRefused: () => void
}

/** Creates a note that several users can edit at once. It syncs with the service and recovers from disconnects. */
export function createSharedNote(options: SharedNoteOptions) {
  const {noteId, clock} = options
  const document = new Y.Doc()
  const awareness = new PeerAwareness(document)
  /** Origin of updates from the service, which aren't sent back. */
  const remoteOrigin = {}

  let status: NoteCollaborationStatus = 'connecting'
  let isReady = false
  let canEdit = false
  /** Local updates that haven't been sent yet. `isSending` is true while others are in flight. */
  let pendingUpdates: Uint8Array[] = []
  let isSending = false
  /** The document contains edits that the service has refused. They are sent again once the user may edit. */
  let hasRefusedEdits = false
  /** The service has answered that the user may not edit or read the note. */
  let isRefused = false
  let sendTimer: unknown
  let awarenessTimer: unknown

  function setStatus(next: NoteCollaborationStatus) {
    status = next
    options.onStatus(next)
  }

  function setReady(mayWrite: boolean) {
    isReady = true
    canEdit = mayWrite
    options.onReady()
  }

  const unsent = createUnsentEditsSaver(
    {
      clock,
      isOnline: () => status === 'connected',
      isSmall: options.isSmall,
      isUnconfirmed: () => pendingUpdates.length > 0 || isSending,
      keep: () => options.onUnsent(toBase64(Y.encodeStateAsUpdate(document))),
      forget: () => options.onUnsent(null),
    },
    options.unsentEdits.length > 0,
  )

  function refuseEdits(refusal: CollaborationRefusal) {
    setStatus('error')
    if (isReady) setReady(false)
    // Being signed out or locked is temporary: the edits are sent in the next session.
    if (!isPermanentRefusal(refusal)) return
    isRefused = true
    unsent.saveNow()
    hasRefusedEdits ||= pendingUpdates.length > 0
    pendingUpdates = []
    if (unsent.isSaved()) options.onEditsRefused()
    unsent.detach()
  }

  async function send() {
    clock.clearTimeout(sendTimer)
    sendTimer = undefined
    if (status !== 'connected' || isSending || pendingUpdates.length === 0) return
    const update = Y.mergeUpdates(pendingUpdates)
    pendingUpdates = []
    isSending = true
    const answer = await socket
      .request('note:update', {noteId, update: toBase64(update)})
      .catch(() => null)
    isSending = false
    if (answer && 'isStored' in answer) {
      if (pendingUpdates.length === 0) unsent.forget()
      else {
        unsent.rescheduleSave()
        void send()
      }
      return
    }
    pendingUpdates.unshift(update)
    if (answer && isCollaborationRefusal(answer)) return refuseEdits(answer)
    unsent.scheduleSave()
    // The service answered, but with an error. After a lost connection, Socket.IO reconnects by itself.
    if (answer) sendTimer ??= clock.setTimeout(() => void send(), RETRY_MS)
  }

  function sendAwareness() {
    clock.clearTimeout(awarenessTimer)
    awarenessTimer = undefined
    if (status !== 'connected') return
    const update = toBase64(encodeAwarenessUpdate(awareness, [document.clientID]))
    // A lost cursor position is replaced with the next movement.
    void socket.request('note:awareness', {noteId, update}).catch(() => {})
  }

  const applyRemoteUpdate = (update: string) =>
    Y.applyUpdate(document, fromBase64(update), remoteOrigin)

  function applyRemoteAwareness(update: string) {
    const validated = modifyAwarenessUpdate(
      fromBase64(update),
      state => state && {...state, cursor: validateCursor(state.cursor)},
    )
    applyAwarenessUpdate(awareness, validated, remoteOrigin)
  }

  async function join() {
    const joined = await socket.request('note:join', {noteId})
    if (isCollaborationRefusal(joined)) return refuseEdits(joined)
    isRefused = false
    const known = fromBase64(joined.state)
    applyRemoteUpdate(joined.state)
    if (joined.isEmpty) {
      const update = isReady ? Y.encodeStateAsUpdate(document) : createSeedUpdate(options.seed)
      const seeded = await socket.request('note:seed', {noteId, update: toBase64(update)})
      if (isCollaborationRefusal(seeded)) return refuseEdits(seeded)
      applyRemoteUpdate(seeded.state)
    }
    // One update with everything that the service lacks replaces the pending ones.
    if (pendingUpdates.length > 0 || unsent.isSaved() || (hasRefusedEdits && joined.canEdit)) {
      hasRefusedEdits = false
      pendingUpdates = [Y.encodeStateAsUpdate(document, Y.encodeStateVectorFromUpdate(known))]
    }
    setStatus('connected')
    setReady(joined.canEdit)
    sendAwareness()
    void send()
  }

  document.on('update', (update: Uint8Array, origin: unknown) => {
    if (origin === remoteOrigin) return
    pendingUpdates.push(update)
    sendTimer ??= clock.setTimeout(() => void send(), BATCH_MS)
    unsent.markEdited()
  })

  const meta = document.getMap<string>('meta')
  let typedTitleAt = -Infinity
  let hasRemoteTitle = false
  let titleTimer: unknown
  function reportTitle() {
    hasRemoteTitle = false
    const title = getSharedTitle(document)
    if (title !== undefined) options.onTitle(title)
  }
  meta.observe((_event, {local}) => {
    if (local) typedTitleAt = clock.now()
    else hasRemoteTitle = true
    clock.clearTimeout(titleTimer)
    if (!hasRemoteTitle) return
    // A remote title is applied only after the user pauses, so that it doesn't mix with the title being typed.
    const remainingPause = typedTitleAt + TITLE_PAUSE_MS - clock.now()
    if (remainingPause > 0) titleTimer = clock.setTimeout(reportTitle, remainingPause)
    else reportTitle()
  })

  awareness.on('update', ({added}: {added: number[]}, origin: unknown) => {
    // Send this user's cursor to users who have just joined.
    if (origin !== 'local' && added.length === 0) return
    awarenessTimer ??= clock.setTimeout(sendAwareness, BATCH_MS)
  })

  let socket: CollaborationSocket

  function start() {
    socket = options.openSocket({
      // If joining fails because the connection is lost, the next connection tries again.
      onConnect: () => void join().catch(() => {}),
      onDisconnect() {
        setStatus('disconnected')
        unsent.scheduleSave()
      },
      onRefuse: () => setStatus('error'),
      onEvent(name, payload) {
        if (payload.noteId !== noteId) return
        if (name === 'note:access-changed') void join().catch(() => {})
        else if (!('update' in payload)) return
        else if (name === 'note:updated') applyRemoteUpdate(payload.update)
        else applyRemoteAwareness(payload.update)
      },
    })
    setStatus('connecting')
    if (options.unsentEdits.length === 0) return
    for (const update of options.unsentEdits) applyRemoteUpdate(update)
    setReady(true)
  }

  return {
    document,
    awareness,
    meta,
    start,
    canEdit: () => canEdit,
    title: () => getSharedTitle(document) ?? '',
    /** IDs of all users who have the note open. */
    userIds: () => [
      ...new Set(
        [...awareness.getStates().values()]
          .map(state => (state.user as {id?: unknown} | undefined)?.id)
          .filter((id): id is string => typeof id === 'string' && id !== ''),
      ),
    ],
    setSession({canEdit: mayEdit, ...credentials}: CollaborationCredentials & {canEdit: boolean}) {
      socket.setCredentials(credentials)
      // The service refused the user before, but they have access again, so rejoin the note.
      if (isRefused && mayEdit) void join().catch(() => {})
      // The app resets the status when the editor page starts, so report it again.
      options.onStatus(status)
    },
    saveUnsentEdits: unsent.saveNow,
    /** Sends pending edits, tells the other users that this one has left, and closes the connection. */
    leave() {
      unsent.saveNow()
      // The editor page ends before the answer, but the last edits still arrive.
      if (status === 'connected' && pendingUpdates.length > 0) {
        const update = toBase64(Y.mergeUpdates(pendingUpdates))
        void socket.request('note:update', {noteId, update}).catch(() => {})
      }
      awareness.setLocalState(null)
      sendAwareness()
      socket.close()
      awareness.destroy()
    },
  }
}

export type SharedNote = ReturnType<typeof createSharedNote>
