import type {NoteContent} from '@/data/types'
import type {WebViewHandle} from '@/platform/types'
import type {
  EditorSelection,
  EditorState,
  NoteAudioBlockAttributes,
  NoteCollaborationSession,
  NoteCollaborationStatus,
  NoteCopy,
  NoteEditorMessage,
} from './messages'

/** The editor in its page, as the sheet and the toolbar use it. Its functions stay the same for good. */
export interface EditorHandle {
  /** Rejects when the page is gone; waits while it doesn't answer. */
  getJSON: () => Promise<NoteContent>
  getText: () => Promise<string>
  /** Something was typed that no answer has brought yet: waiting for one is worth it. */
  hasUnreadChanges: () => boolean
  /** What the page told last. */
  getState: () => EditorState
  /** Called after every change of the state. Returns how to stop. */
  subscribe: (listener: () => void) => () => void

  setContent: (content: NoteContent) => void
  /**
   * Shows what another device has written, which undoing must not take back. Resolves with the note as the page has
   * it then, or with null where more has been typed in it than is known.
   */
  replaceContentIfUnchanged: (
    known: NoteContent,
    content: NoteContent,
  ) => Promise<Pick<NoteCopy, 'content' | 'text'> | null>
  setSelection: (selection: EditorSelection) => void
  setEditable: (isEditable: boolean) => void
  focus: () => void
  /** Whether the user types in a field of the app, such as the title. */
  setAppFieldFocused: (isElsewhere: boolean) => void
  blur: () => void
  /** Resolves when the text can be written in. */
  whenEditable: () => Promise<void>
  /** These two resolve when the note has it, and reject when the page goes before. */
  setImage: (url: string) => Promise<void>
  insertAudioBlock: (attributes: NoteAudioBlockAttributes) => Promise<void>
  toggleHeading: (level: number) => void
  toggleBold: () => void
  toggleItalic: () => void
  toggleStrike: () => void
  toggleUnderline: () => void
  toggleCode: () => void
  toggleBulletList: () => void
  toggleOrderedList: () => void
  toggleTaskList: () => void
  toggleBlockquote: () => void
  /** An empty address removes the link. */
  setLink: (url: string) => void
  undo: () => void
  redo: () => void

  /** Takes the place of what was injected under the same tag. */
  injectCSS: (css: string, tag: string) => void
  injectJS: (script: string) => void
  setCollaborationSession: (session: NoteCollaborationSession) => void
  setCollaborationTitle: (title: string) => void
}

/** What the sheet tells `useEditorPage` of the note that it shows. */
export interface EditorPageOptions {
  visible: boolean
  noteId: string
  /** The note is edited live with others: the sheet's `collaborationEnabled`. */
  isCollaborative: boolean
  canEdit: boolean
  /** What the page begins with. */
  start: NoteCopy
  keyboardHeight: number
  /** What the page tells of recordings and images; the page's own affairs are dealt with before. */
  onMessage?: (message: NoteEditorMessage) => void
  /** Somebody renamed the shared note. */
  onTitle?: (title: string) => void
  /** The service refuses edits for good: they can only be copied now. */
  onEditsRefused: (copy: NoteCopy) => Promise<void>
  /** Escape was pressed in the page. */
  onEscape?: () => void
}

/** The page with the editor. `EditorWebView` shows it. */
export interface EditorPage {
  editor: EditorHandle
  /** It crashed, or couldn't load. Closing and opening the note is the way out. */
  hasFailed: boolean
  collaborationStatus: NoteCollaborationStatus
  /** Others who have the shared note open now. */
  onlineUserIds: ReadonlySet<string>
  /** The document and its text as last reported, 220 ms after a change; absent before the first report. */
  content: NoteContent | undefined
  text: string | undefined
  /** What was typed since then, as far as the page has told it. */
  getUnreportedContent: () => Pick<NoteCopy, 'content' | 'text'> | null
  view: EditorPageView
}

/** What `EditorWebView` needs to show the page; nobody else does. */
export interface EditorPageView {
  /** Another one is another page. */
  pageKey: string
  /** Reads what the page begins with, and makes its text. */
  prepare: () => Promise<string>
  baseUrl: string
  background: string
  onLoadStart: () => void
  onMessage: (text: string, send: WebViewHandle['send']) => void
  onError: () => void
  onGone: () => void
}

export interface EditorWebViewProps {
  page: EditorPage
}
