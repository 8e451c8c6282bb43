import type {NoteContent} from '@/data/types'
import type {WebViewHandle} from '@/platform/types'
import type {
  EditorState,
  NoteAudioBlockAttributes,
  NoteCollaborationSession,
  NoteCollaborationStatus,
  NoteCopy,
  NoteEditorMessage,
  PageContent,
} from './messages'

/** The interface of the sheet and the toolbar to the editor page. Its functions are stable references. */
export interface EditorHandle {
  /** Reads the document and its text. Rejects when the editor page is unloaded. Has no timeout. */
  readNote: () => Promise<PageContent>
  /** Whether the user has typed something that no answered read contains yet. */
  hasUnreadChanges: () => boolean
  /** The last state that the editor page reported. */
  getState: () => EditorState
  /** Calls `listener` after every change of the state. Returns a function that unsubscribes it. */
  subscribe: (listener: () => void) => () => void

  setContent: (content: NoteContent) => void
  /**
   * Shows a newer version from another device, which undo doesn't revert. Resolves with the resulting note, or with
   * null if the editor page's document no longer equals `known`.
   */
  replaceContentIfUnchanged: (
    known: NoteContent,
    content: NoteContent,
  ) => Promise<PageContent | null>
  setEditable: (isEditable: boolean) => void
  focus: () => void
  /** Whether a text field of the app, such as the title, has the focus. */
  setAppFieldFocused: (isFocused: boolean) => void
  /** Resolves once the note is editable. */
  whenEditable: () => Promise<void>
  /**
   * This and `insertAudioBlock` resolve once the block is in the note, and reject if the editor page is unloaded
   * before.
   */
  setImage: (url: string) => Promise<void>
  insertAudioBlock: (attributes: NoteAudioBlockAttributes) => Promise<void>
  toggleHeading: (level: number) => void
  toggleBold: () => void
  toggleItalic: () => void
  toggleStrike: () => void
  toggleCode: () => void
  toggleBulletList: () => void
  toggleOrderedList: () => void
  toggleTaskList: () => void
  toggleBlockquote: () => void
  /** An empty URL removes the link. */
  setLink: (url: string) => void
  undo: () => void
  redo: () => void

  /** Replaces earlier CSS with the same tag. */
  injectCSS: (css: string, tag: string) => void
  injectJS: (script: string) => void
  setCollaborationSession: (session: NoteCollaborationSession) => void
  setCollaborationTitle: (title: string) => void
}

/** The note that the sheet shows, and the sheet's callbacks. */
export interface EditorPageOptions {
  visible: boolean
  noteId: string
  /** The note is shared and edited live with others. */
  isCollaborative: boolean
  canEdit: boolean
  /** The initial title and content. */
  start: NoteCopy
  keyboardHeight: number
  /** Called for messages about recordings and images. */
  onMessage: (message: NoteEditorMessage) => void
  /** Called when the title of the shared note has changed. */
  onTitle: (title: string) => void
  /** Called when the service refuses edits because the user may no longer edit or read the note. */
  onEditsRefused: () => void
  /** Called when Escape is pressed in the editor page. */
  onEscape: () => void
}

/** The state of the editor page, which `EditorWebView` renders. */
export interface EditorPage {
  /** The editor page crashed or couldn't load. The user has to close and reopen the note. */
  hasFailed: boolean
  collaborationStatus: NoteCollaborationStatus
  /** IDs of the other users who have the shared note open now. */
  onlineUserIds: ReadonlySet<string>
  /** The document and its text, read 220 ms after a change; undefined until the editor page runs. */
  content: NoteContent | undefined
  text: string | undefined
  /** Returns newer content that the editor page has sent but `content` doesn't include yet, or null. */
  getUnreportedContent: () => PageContent | null
  view: EditorPageView
}

/** The part of the editor page that only `EditorWebView` uses. */
export interface EditorPageView {
  /** A different key loads a new page. */
  pageKey: string
  /** Reads the unsent edits and returns the editor page's HTML. */
  prepare: () => Promise<string>
  baseUrl: string
  background: string
  onLoadStart: () => void
  onMessage: (text: string, send: WebViewHandle['send']) => void
  onError: () => void
  onGone: () => void
}
