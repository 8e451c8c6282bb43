import type {NoteContent} from '@/data/types'

/**
 * All messages between the app and the editor page, each sent as the JSON of `{type, payload}`. Both sides import this
 * file.
 */

export const NOTE_COLLABORATION_MESSAGE = {
  status: 'tandeo-collaboration-status',
  presence: 'tandeo-collaboration-presence',
  title: 'tandeo-collaboration-title',
  editorError: 'tandeo-editor-error',
  setSession: 'tandeo-collaboration-set-session',
  setTitle: 'tandeo-collaboration-set-title',
  undo: 'tandeo-collaboration-undo',
  redo: 'tandeo-collaboration-redo',
} as const

export const NOTE_AUDIO_WAVEFORM_REQUEST_MESSAGE = 'tandeo-audio-waveform-request'
export const NOTE_AUDIO_ACTIONS_MESSAGE = 'tandeo-audio-actions'
export const NOTE_AUDIO_DELETE_MESSAGE = 'tandeo-audio-delete'
export const NOTE_AUDIO_AI_ACTION_MESSAGE = 'tandeo-audio-ai-action'
export const NOTE_IMAGE_PICKER_MESSAGE = 'tandeo-note-image-picker'

export type NoteCollaborationStatus = 'idle' | 'connecting' | 'connected' | 'disconnected' | 'error'

export interface NoteCollaborationPresence {
  noteId: string
  authSessionVersion: number
  /** Users who have the note open. */
  userIds: string[]
}

/** Credentials and permissions for a shared note. Sent again whenever one of them may have changed. */
export interface NoteCollaborationSession {
  authSessionVersion: number
  accessToken: string | null
  fingerprint: string | null
  canEdit: boolean
  canSeedInitialContent: boolean
}

/** Attributes of an audio block. Missing ones get their defaults. */
export interface NoteAudioBlockAttributes {
  id?: string | null
  audioUrl?: string
  kind?: 'audio' | 'video'
  /** "upload" for a file that the user selected, empty for a recording. */
  source?: string
  localUrl?: string
  /** In seconds. */
  duration?: number
  transcriptStatus?: 'none' | 'ready'
  transcriptText?: string
  transcript?: string
  createdAt?: string
  status?: 'local' | 'ready' | 'error'
}

/** A box in the editor page's viewport, in CSS pixels. */
export interface PageRect {
  left: number
  top: number
  right: number
  bottom: number
  width: number
  height: number
}

export interface EditorSelection {
  from: number
  to: number
}

/** The editor's state, as the toolbar needs it. */
export interface EditorState {
  isReady: boolean
  isFocused: boolean
  isEditable: boolean
  isEmpty: boolean
  selection: EditorSelection
  canUndo: boolean
  canRedo: boolean
  /** Level of the heading at the cursor; undefined in other text. */
  headingLevel?: number
  isBulletListActive: boolean
  isOrderedListActive: boolean
  isTaskListActive: boolean
  isBlockquoteActive: boolean
  isBoldActive: boolean
  isItalicActive: boolean
  isStrikeActive: boolean
  isUnderlineActive: boolean
  isCodeActive: boolean
  isLinkActive: boolean
  /** URL of the link at the cursor. */
  activeLink?: string
}

/** Progress or result of one image picker request. */
export interface NoteImagePickerPayload {
  requestId: string
  authSessionVersion?: number
  status: 'started' | 'fallback' | 'success' | 'error' | 'cancelled'
  url?: string
  message?: string
  statusCode?: number
}

/** The document in the editor page, and its text. */
export interface PageContent {
  content: NoteContent
  text: string
}

/** The current title, text and content of a note in the editor. */
export interface NoteCopy extends PageContent {
  title: string
}

/** Edits of a shared note that the service hasn't confirmed yet. The app persists them. */
export interface UnsentEdits {
  /** The whole shared document including these edits, in base64. */
  update: string
  /** The note's content with these edits, to save as a copy if the service refuses them. */
  copy: NoteCopy
}

/** Messages from the editor page to the app, with their payloads. */
export interface NoteEditorMessages {
  /** The editor is running. Contains the document as loaded, because a later read may already include typed text. */
  'editor-ready': PageContent
  stateUpdate: EditorState
  /** The document has changed. The payload is the new document if it is short, otherwise null. */
  'content-update': PageContent | null
  /** The result of the read command with this `requestId`. */
  'document-read': {requestId: number; value: unknown}
  /** A link was pressed. The app opens it, not the editor page. */
  'link-press': string
  /** Escape was pressed. The app gets no key events from the editor page, so the page reports this key. */
  'escape-press': undefined
  /** Edits of a shared note that the service hasn't confirmed yet; null once it has confirmed all of them. */
  'unsent-edits': UnsentEdits | null
  /** The service permanently refuses this user's edits, so the unsent ones can only be saved as a copy. */
  'edits-refused': undefined
  'tandeo-collaboration-status': NoteCollaborationStatus
  'tandeo-collaboration-presence': NoteCollaborationPresence
  'tandeo-collaboration-title': string
  'tandeo-editor-error': undefined
  'tandeo-audio-waveform-request': {id: string; audioUrl: string}
  'tandeo-audio-actions': {id: string; rect: PageRect}
  'tandeo-audio-delete': {id: string}
  'tandeo-audio-ai-action': {id: string; action: 'organize' | 'research'}
  'tandeo-note-image-picker': NoteImagePickerPayload
}

/** Commands from the app to the editor page, with their payloads. */
export interface NoteEditorCommands {
  /**
   * Answered with "document-read". The format "note" is the document with its text. With `savesEdits`, the editor page
   * first saves a shared note's unsent edits, because the app may close the page after the answer.
   */
  read: {requestId: number; format: 'note' | 'html'; savesEdits: boolean}
  'set-content': {content: NoteContent; isUndoable: boolean}
  /**
   * Replaces the document with a newer remote version if it still equals `known`. Answered with "document-read": the
   * resulting note, or null if the user has typed text that would be lost.
   */
  'replace-content-if-unchanged': {requestId: number; known: NoteContent; content: NoteContent}
  'set-selection': EditorSelection
  'set-editable': boolean
  focus: undefined
  /**
   * Whether a text field of the app, such as the title, has the focus. The editor page then doesn't take it (and the
   * keyboard) when it inserts blocks.
   */
  'set-app-field-focused': boolean
  blur: undefined
  /** The text scrolls when the cursor is closer to the edge than this, in pixels. */
  'set-scroll-threshold': number
  'toggle-heading': number
  'toggle-mark': 'bold' | 'italic' | 'strike' | 'underline' | 'code'
  'toggle-block': 'bulletList' | 'orderedList' | 'taskList' | 'blockquote'
  /** An empty URL removes the link. */
  'set-link': string
  'set-color': string | null
  'set-highlight': string | null
  'insert-image': string
  'inject-css': {css: string; tag: string}
  'inject-script': string
  'tandeo-insert-audio-block': NoteAudioBlockAttributes
  'tandeo-collaboration-set-session': NoteCollaborationSession
  'tandeo-collaboration-set-title': string
  'tandeo-collaboration-undo': undefined
  'tandeo-collaboration-redo': undefined
}

type Envelope<Payloads> = {
  [Type in keyof Payloads]: {type: Type; payload: Payloads[Type]}
}[keyof Payloads]

export type NoteEditorMessage = Envelope<NoteEditorMessages>
export type NoteEditorCommand = Envelope<NoteEditorCommands>
