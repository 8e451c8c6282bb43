import type {NoteContent} from '@/data/types'
import {createStore} from '@/platform/createStore'
import type {Clock, WebViewHandle} from '@/platform/types'
import type {ConnectedEditor} from './editorHandle'
import {
  type EditorState,
  NOTE_COLLABORATION_MESSAGE,
  type NoteCollaborationPresence,
  type NoteCollaborationStatus,
  type NoteCopy,
  type NoteEditorMessage,
} from './messages'

const REPORT_MS = 220
/** Somebody who types without a pause must not lose more than this when the app is killed. */
const LONGEST_SILENCE_MS = 3000

const STATUSES: readonly unknown[] = [
  'idle',
  'connecting',
  'connected',
  'disconnected',
  'error',
] satisfies NoteCollaborationStatus[]

/** The page's note as the sheet has it now. */
export interface PageFacts {
  noteId: string
  visible: boolean
  isCollaborative: boolean
  authSessionVersion: number
  userId: string
}

interface PageHandlers {
  onTitle: (title: string) => void
  /** All that isn't the page's own affair. */
  onMessage: (message: NoteEditorMessage) => void
}

interface PageState {
  /** How often a page has begun to run. */
  starts: number
  hasFailed: boolean
  collaborationStatus: NoteCollaborationStatus
  /** Who else has the note open. */
  presentUserIds: readonly string[]
  content: NoteContent | undefined
  text: string | undefined
}

const freshState: PageState = {
  starts: 0,
  hasFailed: false,
  collaborationStatus: 'idle',
  presentUserIds: [],
  content: undefined,
  text: undefined,
}

const nobody: readonly string[] = []

function readMessage(text: string): NoteEditorMessage | null {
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

/** A note by somebody else may have got at the page, so what would be saved or shown is looked at first. */
function readCopy(value: unknown): Pick<NoteCopy, 'content' | 'text'> | null {
  const {content, text} = (value ?? {}) as Partial<NoteCopy>
  return content?.type === 'doc' && typeof text === 'string' ? {content, text} : null
}

const isState = (value: unknown): value is EditorState => {
  const {selection} = (value ?? {}) as Partial<EditorState>
  return typeof selection?.from === 'number' && typeof selection.to === 'number'
}

/** Follows what the page tells of itself. */
export function createPageHost(editor: ConnectedEditor, clock: Clock) {
  const state = createStore(freshState)
  let facts: PageFacts | undefined
  /** What the page itself said last; only a connected page knows who is there. */
  let pageStatus: NoteCollaborationStatus = 'idle'
  let reportTimer: unknown
  /** What came with the last change, until the page has been read after it. */
  let unreportedContent: ReturnType<typeof readCopy> = null
  /** When the first change came that hasn't been reported yet. */
  let unreportedSince: number | undefined

  function forgetPresence() {
    pageStatus = 'idle'
    state.change({presentUserIds: nobody})
  }

  /** Reads the document once the user pauses; a reading that a later change has overtaken is dropped. */
  function scheduleRead() {
    clock.clearTimeout(reportTimer)
    unreportedSince ??= clock.now()
    // A shared note is safe with the service, and what isn't there yet comes by itself.
    const patience = facts?.isCollaborative
      ? Infinity
      : Math.max(0, unreportedSince + LONGEST_SILENCE_MS - clock.now())
    const timer = clock.setTimeout(
      () => {
        unreportedSince = undefined
        editor.readNote().then(
          note => {
            const copy = readCopy(note)
            if (!copy || reportTimer !== timer) return
            unreportedContent = null
            state.change(copy)
          },
          // The page has gone, and its last report stands.
          () => {},
        )
      },
      Math.min(REPORT_MS, patience),
    )
    reportTimer = timer
  }

  function applyPresence(payload: unknown) {
    if (!facts?.visible || pageStatus !== 'connected' || !isPresence(payload)) return
    const {noteId, authSessionVersion, userId} = facts
    if (payload.noteId !== noteId || payload.authSessionVersion !== authSessionVersion) return
    const others = new Set(payload.userIds.filter(id => id !== userId))
    const presentUserIds = [...others].toSorted((left, right) => (left < right ? -1 : 1))
    state.change({presentUserIds})
  }

  function takeCollaborationMessage({type, payload}: NoteEditorMessage, handlers: PageHandlers) {
    if (type === NOTE_COLLABORATION_MESSAGE.presence) applyPresence(payload)
    else if (type === NOTE_COLLABORATION_MESSAGE.title) {
      if (typeof payload === 'string') handlers.onTitle(payload)
    } else if (type === NOTE_COLLABORATION_MESSAGE.status && STATUSES.includes(payload)) {
      pageStatus = payload
      state.change({
        collaborationStatus: payload,
        ...(payload !== 'connected' && {presentUserIds: nobody}),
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
    lastWords: () => unreportedContent,
    setNote(next: PageFacts) {
      const before = facts
      facts = next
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
    /** Another page begins to load. */
    start() {
      forgetPresence()
      state.change({collaborationStatus: facts?.isCollaborative ? 'connecting' : 'idle'})
    },
    /** The page has gone, and with it what it reported. */
    end() {
      clock.clearTimeout(reportTimer)
      reportTimer = undefined
      editor.disconnect()
      state.change({content: undefined, text: undefined})
    },
    receive(text: string, send: WebViewHandle['send'], handlers: PageHandlers) {
      const message = readMessage(text)
      if (!message) return
      switch (message.type) {
        case 'tandeo-editor-error':
          return fail()
        case 'editor-ready': {
          const copy = readCopy(message.payload)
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
          unreportedContent = readCopy(message.payload)
          return scheduleRead()
        case 'tandeo-collaboration-status':
        case 'tandeo-collaboration-presence':
        case 'tandeo-collaboration-title':
          if (facts?.isCollaborative) takeCollaborationMessage(message, handlers)
          return
        default:
          handlers.onMessage(message)
      }
    },
  }
}
