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
import {createSeedUpdate, titleOf} from './sharedDocument'
import {createUnsentEditsSaver} from './unsentEditsSaver'
import {validateCursor} from './validateCursor'

/** Sending every letter by itself would make typing slower for everybody. */
const BATCH_MS = 100
/** After an answer that says neither yes nor no. */
const RETRY_MS = 5000
/** A shorter pause is one in the middle of a title. */
const TITLE_PAUSE_MS = 1000

/**
 * Who else is there, and where their cursors are. Of the user's own cursor it says nothing, since the editor would
 * draw itself once more after every letter.
 */
class PeerAwareness extends Awareness {
  override emit(name: string, args: unknown[]) {
    if (name !== 'change' || args[1] !== 'local') super.emit(name, args)
  }
}

type RequestName = keyof CollaborationRequests

/** The connection as the shared note needs it; the page has Socket.IO behind it. */
export interface CollaborationSocket {
  /** Rejects when the connection ends before the answer. */
  request: <Name extends RequestName>(
    name: Name,
    payload: CollaborationRequests[Name]['payload'],
  ) => Promise<CollaborationRequests[Name]['answer'] | CollaborationRefusal>
  /** Connects again where the service had refused the earlier credentials. */
  setCredentials: (credentials: CollaborationCredentials) => void
  close: () => void
}

export interface CollaborationSocketEvents {
  onConnect: () => void
  onDisconnect: () => void
  /** The service doesn't take the credentials. */
  onRefuse: () => void
  onEvent: <Name extends keyof CollaborationEvents>(
    name: Name,
    payload: CollaborationEvents[Name],
  ) => void
}

interface SharedNoteOptions {
  noteId: string
  /** What earlier pages couldn't send. */
  unsentEdits: readonly string[]
  /** The note as the app has it, for a shared document that is still empty. */
  seed: {title: string; content: NoteCopy['content']}
  openSocket: (events: CollaborationSocketEvents) => CollaborationSocket
  clock: Clock
  /** The shared document stands, or the right to write in it may have changed. */
  onReady: () => void
  onStatus: (status: NoteCollaborationStatus) => void
  /** Somebody else renamed the note. */
  onTitle: (title: string) => void
  /** There are edits that the service hasn't confirmed, or none any more. */
  onUnsent: (update: string | null) => void
  onEditsRefused: () => void
}

/** A note that several write in, kept in step with the service through every loss of the connection. */
export function createSharedNote(options: SharedNoteOptions) {
  const {noteId, clock} = options
  const document = new Y.Doc()
  const awareness = new PeerAwareness(document)
  /** Marks what came from the service, which needn't be told of it. */
  const service = {}

  let status: NoteCollaborationStatus = 'connecting'
  let isReady = false
  let canEdit = false
  /** Local edits that wait for their turn, and whether some are on their way. */
  let pendingUpdates: Uint8Array[] = []
  let isSending = false
  /** The document holds edits that the service has refused; they count again once the user may write again. */
  let hasRefusedEdits = false
  /** The service has told this page that the user may not write, or not even see the note. */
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
      isUnconfirmed: () => pendingUpdates.length > 0 || isSending,
      keep: () => options.onUnsent(toBase64(Y.encodeStateAsUpdate(document))),
      forget: () => options.onUnsent(null),
    },
    options.unsentEdits.length > 0,
  )

  function refuseEdits(refusal: CollaborationRefusal) {
    setStatus('error')
    if (isReady) setReady(false)
    // Signed out or locked isn't for good: the edits go out with the next session.
    if (!isPermanentRefusal(refusal)) return
    isRefused = true
    unsent.saveNow()
    hasRefusedEdits ||= pendingUpdates.length > 0
    pendingUpdates = []
    if (unsent.isKept()) options.onEditsRefused()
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
    // The service is there, but in trouble; a lost connection comes back by itself.
    if (answer) sendTimer ??= clock.setTimeout(() => void send(), RETRY_MS)
  }

  function sendAwareness() {
    clock.clearTimeout(awarenessTimer)
    awarenessTimer = undefined
    if (status !== 'connected') return
    const update = toBase64(encodeAwarenessUpdate(awareness, [document.clientID]))
    // A cursor that got lost comes again with the next movement.
    void socket.request('note:awareness', {noteId, update}).catch(() => {})
  }

  const applyRemoteUpdate = (update: string) => Y.applyUpdate(document, fromBase64(update), service)

  function applyRemoteAwareness(update: string) {
    const validated = modifyAwarenessUpdate(
      fromBase64(update),
      state => state && {...state, cursor: validateCursor(state.cursor)},
    )
    applyAwarenessUpdate(awareness, validated, service)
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
    // All that the service lacks, in place of the pieces that wait.
    if (pendingUpdates.length > 0 || unsent.isKept() || (hasRefusedEdits && joined.canEdit)) {
      hasRefusedEdits = false
      pendingUpdates = [Y.encodeStateAsUpdate(document, Y.encodeStateVectorFromUpdate(known))]
    }
    setStatus('connected')
    setReady(joined.canEdit)
    sendAwareness()
    void send()
  }

  document.on('update', (update: Uint8Array, origin: unknown) => {
    if (origin === service) return
    pendingUpdates.push(update)
    sendTimer ??= clock.setTimeout(() => void send(), BATCH_MS)
    unsent.markEdited()
  })

  const meta = document.getMap<string>('meta')
  let typedTitleAt = -Infinity
  let isRenamed = false
  let titleTimer: unknown
  function tellTitle() {
    isRenamed = false
    const title = titleOf(document)
    if (title !== undefined) options.onTitle(title)
  }
  meta.observe((_event, {local}) => {
    if (local) typedTitleAt = clock.now()
    else isRenamed = true
    clock.clearTimeout(titleTimer)
    if (!isRenamed) return
    // Whoever is typing a title must not find the letters of another one between theirs.
    const pause = typedTitleAt + TITLE_PAUSE_MS - clock.now()
    if (pause > 0) titleTimer = clock.setTimeout(tellTitle, pause)
    else tellTitle()
  })

  awareness.on('update', ({added}: {added: number[]}, origin: unknown) => {
    // Whoever comes in learns who is there.
    if (origin !== 'local' && added.length === 0) return
    awarenessTimer ??= clock.setTimeout(sendAwareness, BATCH_MS)
  })

  let socket: CollaborationSocket

  function start() {
    socket = options.openSocket({
      // An ended connection brings the next attempt.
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
    title: () => titleOf(document) ?? '',
    /** The ids of everybody who has the note open. */
    userIds: () => [
      ...new Set(
        [...awareness.getStates().values()]
          .map(state => (state.user as {id?: unknown} | undefined)?.id)
          .filter((id): id is string => typeof id === 'string' && id !== ''),
      ),
    ],
    setSession({canEdit: mayEdit, ...credentials}: CollaborationCredentials & {canEdit: boolean}) {
      socket.setCredentials(credentials)
      // Whoever was let in again goes on writing here.
      if (isRefused && mayEdit) void join().catch(() => {})
      // The app may have forgotten it when it took over the page.
      options.onStatus(status)
    },
    saveUnsentEdits: unsent.saveNow,
    /** Says good-bye to the others. */
    leave() {
      unsent.saveNow()
      // Nobody waits for the answer any more, but the last letters still arrive.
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
