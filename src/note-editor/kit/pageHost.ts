import type {NoteContent} from '@/data/types'
import {createStore} from '@/platform/createStore'
import type {Clock, WebViewHandle} from '@/platform/types'
import type {ConnectedEditor} from './editorHandle'
import {
  type EditorState,
  NOTE_COLLABORATION_MESSAGE,
  type NoteCollaborationPresence,
  type NoteCollaborationStatus,
  type NoteEditorMessage,
  type PageContent,
} from './messages'

const READ_DEBOUNCE_MS = 220
/**
 * The document is read after this time even if the user types without a pause, which limits how much text is lost when
 * the app is terminated.
 */
const MAX_READ_DELAY_MS = 3000

const STATUSES: readonly unknown[] = [
  'idle',
  'connecting',
  'connected',
  'disconnected',
  'error',
] satisfies NoteCollaborationStatus[]

/** The note that the editor page shows, with the user's session. */
export interface HostedNote {
  noteId: string
  visible: boolean
  isCollaborative: boolean
  authSessionVersion: number
  userId: string
}

interface PageHandlers {
  onTitle: (title: string) => void
  /** Called for messages that the page host doesn't handle itself. */
  onMessage: (message: NoteEditorMessage) => void
}

interface PageState {
  /** Number of times that an editor page has started, including reloads. */
  starts: number
  hasFailed: boolean
  collaborationStatus: NoteCollaborationStatus
  /** Other users who have the note open. */
  presentUserIds: readonly string[]
  content: NoteContent | undefined
  text: string | undefined
}

const initialState: PageState = {
  starts: 0,
  hasFailed: false,
  collaborationStatus: 'idle',
  presentUserIds: [],
  content: undefined,
  text: undefined,
}

const noUserIds: readonly string[] = []

function parseMessage(text: string): NoteEditorMessage | null {
  try {
    const message: unknown = JSON.parse(text)
    return typeof message === 'object' && message !== null && 'type' in message
      ? (message as NoteEditorMessage)
      : null
  } catch {
    return null
  }
}

const isPresence = (value: unknown): value is NoteCollaborationPresence => {
  const {userIds} = (value ?? {}) as Partial<NoteCollaborationPresence>
  return Array.isArray(userIds) && userIds.every(id => typeof id === 'string' && id !== '')
}

/** Returns the reported document, or null if it is invalid: a malicious note may have compromised the editor page. */
function parseDocument(value: unknown): PageContent | null {
  const {content, text} = (value ?? {}) as Partial<PageContent>
  return content?.type === 'doc' && typeof text === 'string' ? {content, text} : null
}

const isState = (value: unknown): value is EditorState => {
  const {selection} = (value ?? {}) as Partial<EditorState>
  return typeof selection?.from === 'number' && typeof selection.to === 'number'
}

/** Creates the state that the editor page reports: its content, its errors and who else is in the note. */
export function createPageHost(editor: ConnectedEditor, clock: Clock) {
  const state = createStore(initialState)
  let hostedNote: HostedNote | undefined
  /** The last status that the editor page reported. Presence is only accepted while it is `connected`. */
  let pageStatus: NoteCollaborationStatus = 'idle'
  let reportTimer: unknown
  /** The note's content from the editor page's last change message; null once the note has been read after it. */
  let unreportedContent: ReturnType<typeof parseDocument> = null
  /** Time of the first change that hasn't been read yet. */
  let unreportedSince: number | undefined

  function forgetPresence() {
    pageStatus = 'idle'
    state.change({presentUserIds: noUserIds})
  }

  /** Debounces reading the document until the user pauses. A stale response is ignored. */
  function scheduleRead() {
    clock.clearTimeout(reportTimer)
    unreportedSince ??= clock.now()
    // A shared note needs no maximum delay: its page sends edits to the service and reports unsent ones by itself.
    const maxDelay = hostedNote?.isCollaborative
      ? Infinity
      : Math.max(0, unreportedSince + MAX_READ_DELAY_MS - clock.now())
    const timer = clock.setTimeout(
      () => {
        unreportedSince = undefined
        editor.readWhileTyping().then(
          note => {
            const copy = parseDocument(note)
            if (!copy || reportTimer !== timer) return
            unreportedContent = null
            state.change(copy)
          },
          // The editor page was unloaded: keep the last reported content.
          () => {},
        )
      },
      Math.min(READ_DEBOUNCE_MS, maxDelay),
    )
    reportTimer = timer
  }

  function applyPresence(payload: unknown) {
    if (!hostedNote?.visible || pageStatus !== 'connected' || !isPresence(payload)) return
    const {noteId, authSessionVersion, userId} = hostedNote
    if (payload.noteId !== noteId || payload.authSessionVersion !== authSessionVersion) return
    const others = new Set(payload.userIds.filter(id => id !== userId))
    const presentUserIds = [...others].toSorted((left, right) => (left < right ? -1 : 1))
    state.change({presentUserIds})
  }

  function handleCollaborationMessage({type, payload}: NoteEditorMessage, handlers: PageHandlers) {
    if (type === NOTE_COLLABORATION_MESSAGE.presence) applyPresence(payload)
    else if (type === NOTE_COLLABORATION_MESSAGE.title) {
      if (typeof payload === 'string') handlers.onTitle(payload)
    } else if (type === NOTE_COLLABORATION_MESSAGE.status && STATUSES.includes(payload)) {
      pageStatus = payload
      state.change({
        collaborationStatus: payload,
        ...(payload !== 'connected' && {presentUserIds: noUserIds}),
      })
    }
  }

  const fail = () => {
    forgetPresence()
    state.change({hasFailed: true})
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    fail,
    getUnreportedContent: () => unreportedContent,
    setNote(next: HostedNote) {
      const before = hostedNote
      hostedNote = next
      const isSame =
        before?.noteId === next.noteId &&
        before.visible === next.visible &&
        before.authSessionVersion === next.authSessionVersion &&
        before.isCollaborative === next.isCollaborative
      if (isSame) return
      forgetPresence()
      state.change({
        collaborationStatus: next.isCollaborative ? 'connecting' : 'idle',
        hasFailed: false,
      })
    },
    /** Called when an editor page starts to load. */
    start() {
      forgetPresence()
      state.change({collaborationStatus: hostedNote?.isCollaborative ? 'connecting' : 'idle'})
    },
    /** Called when the editor page is unloaded. Clears the reported content. */
    end() {
      clock.clearTimeout(reportTimer)
      reportTimer = undefined
      editor.disconnect()
      state.change({content: undefined, text: undefined})
    },
    receive(text: string, send: WebViewHandle['send'], handlers: PageHandlers) {
      const message = parseMessage(text)
      if (!message) return
      switch (message.type) {
        case 'tandeo-editor-error':
          return fail()
        case 'editor-ready': {
          const copy = parseDocument(message.payload)
          if (!copy) return
          forgetPresence()
          unreportedContent = null
          state.change({hasFailed: false, starts: state.get().starts + 1, ...copy})
          return editor.connect(send)
        }
        case 'stateUpdate':
          if (isState(message.payload)) editor.setState(message.payload)
          return
        case 'document-read':
          if (typeof message.payload?.requestId === 'number') editor.resolveRead(message.payload)
          return
        case 'content-update':
          editor.markChanged()
          unreportedContent = parseDocument(message.payload)
          return scheduleRead()
        case 'tandeo-collaboration-status':
        case 'tandeo-collaboration-presence':
        case 'tandeo-collaboration-title':
          if (hostedNote?.isCollaborative) handleCollaborationMessage(message, handlers)
          return
        default:
          handlers.onMessage(message)
      }
    },
  }
}
