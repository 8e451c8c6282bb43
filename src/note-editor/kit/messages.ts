import type {NoteContent} from '@/data/types'

/**
 * All that the app and the editor page say to each other, each message as the JSON text of `{type, payload}`.
 * Both sides are built from this file.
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
  /** Of those who have the note open. */
  userIds: string[]
}

/** What a shared note's page works with; sent again whenever any of it may have changed. */
export interface NoteCollaborationSession {
  authSessionVersion: number
  accessToken: string | null
  fingerprint: string | null
  canEdit: boolean
  canSeedInitialContent: boolean
}

/** The attributes of an audio block, as far as they are given. */
export interface NoteAudioBlockAttributes {
  id?: string | null
  audioUrl?: string
  kind?: 'audio' | 'video'
  /** "upload" for a picked file, empty for a recording. */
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

/** A box in the page's viewport, in CSS pixels. */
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

/** What the toolbar shows of the editor. */
export interface EditorState {
  isReady: boolean
  isFocused: boolean
  isEditable: boolean
  isEmpty: boolean
  selection: EditorSelection
  canUndo: boolean
  canRedo: boolean
  /** At the cursor; none in other text. */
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
  /** The address of the link at the cursor. */
  activeLink?: string
}

/** What became of one choice of an image. */
export interface NoteImagePickerPayload {
  requestId: string
  authSessionVersion?: number
  status: 'started' | 'fallback' | 'success' | 'error' | 'cancelled'
  url?: string
  message?: string
  statusCode?: number
}

/** A note as it stands in the editor. */
export interface NoteCopy {
  title: string
  text: string
  content: NoteContent
}

/** Edits of a shared note that the app keeps until the service has them. */
export interface UnsentEdits {
  /** The shared document with them, in base64. */
  update: string
  /** The same to read, should the service refuse them. */
  copy: NoteCopy
}

/** What the page tells, with what it sends along. */
export interface NoteEditorMessages {
  /** The editor runs. Comes with the loaded document, since the first words typed must not count as part of it. */
  'editor-ready': {content: NoteContent; text: string}
  stateUpdate: EditorState
  /** The document has changed. A short one comes along. */
  'content-update': Pick<NoteCopy, 'content' | 'text'> | null
  /** The answer to a "read" command. */
  'document-read': {requestId: number; value: unknown}
  /** A link was pressed. The page itself goes nowhere. */
  'link-press': string
  /** Escape was pressed: keys in the page don't reach the app. */
  'escape-press': undefined
  /** What the service hasn't confirmed yet of a shared note; null once it has everything. */
  'unsent-edits': UnsentEdits | null
  /** The service takes no more edits from this user: what was kept as unsent can only be copied now. */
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

/** What the app asks of the page, with what it sends along. */
export interface NoteEditorCommands {
  /** Answered with "document-read": "note" with the document and its text at once. */
  read: {requestId: number; what: 'json' | 'text' | 'html' | 'note'}
  'set-content': {content: NoteContent; isUndoable: boolean}
  /**
   * A newer text from elsewhere, in place of the known one. Answered with "document-read": the note as it then
   * stands in the editor, or null where something else stands there, which it would take away.
   */
  'replace-content-if-unchanged': {requestId: number; known: NoteContent; content: NoteContent}
  'set-selection': EditorSelection
  'set-editable': boolean
  focus: undefined
  /** The user types in a field of the app: what is put into the note must not take the keyboard away. */
  'set-app-field-focused': boolean
  blur: undefined
  /** How far from the edge the cursor begins to scroll the text, in pixels. */
  'set-scroll-threshold': number
  'toggle-heading': number
  'toggle-mark': 'bold' | 'italic' | 'strike' | 'underline' | 'code'
  'toggle-block': 'bulletList' | 'orderedList' | 'taskList' | 'blockquote'
  /** An empty address removes the link. */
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
