import {NOTE_AUDIO_RUNTIME_CSS} from '../audio/playerStyle'
import {NOTE_CALL_SUMMARY_NODE, NOTE_COLLABORATION_BRIDGE_NAME} from './setup'

/** A feature of the editor page that the app enables by name. */
export interface EditorBridge {
  name: string
  /** Styles for the editor page, tagged with the bridge's name. */
  css?: string
}

const standardBridges: readonly EditorBridge[] = [
  'bold',
  'undoRedo',
  'code',
  'italic',
  'strike',
  'underline',
  'orderedList',
  'heading',
  'image',
  'bulletList',
  'blockquote',
  'taskList',
  'link',
  'color',
  'highlight',
  'core',
  'placeholder',
  'listItem',
  'dropCursor',
  'hardBreak',
].map(name => ({name}))

export const NoteAudioBridge: EditorBridge = {name: 'audioBlock', css: NOTE_AUDIO_RUNTIME_CSS}

export const NoteCallSummaryBridge: EditorBridge = {
  name: NOTE_CALL_SUMMARY_NODE,
  css: `
.tandeo-call-summary { margin: 0 0 16px; padding: 12px 14px; border: 1px solid #eadfce; border-radius: 14px; background: #fbf6ee; white-space: pre-wrap; }
.tandeo-call-summary__label { margin-bottom: 4px; color: #c47a11; font-size: 12px; font-weight: 700; }
.tandeo-call-summary__text { color: #1f2933; font-size: 15px; line-height: 1.45; }
`,
}

export const NoteCollaborationBridge: EditorBridge = {name: NOTE_COLLABORATION_BRIDGE_NAME}

export const NOTE_EDITOR_BRIDGE_EXTENSIONS: readonly EditorBridge[] = [
  ...standardBridges,
  NoteAudioBridge,
  NoteCallSummaryBridge,
]

/** Without `undoRedo`: the collaboration extension has its own undo history. */
export const NOTE_COLLABORATION_BRIDGE_EXTENSIONS: readonly EditorBridge[] = [
  ...standardBridges.filter(({name}) => name !== 'undoRedo'),
  NoteAudioBridge,
  NoteCollaborationBridge,
]
