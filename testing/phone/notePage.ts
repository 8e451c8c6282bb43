/** Simulates the editor page in a note's web view, which can't run here. */
import type {NoteContent} from '@/data/types'
import {emptyEditorState} from '@/note-editor/kit/editorHandle'
import type {EditorState, NoteEditorCommand, NoteEditorMessage} from '@/note-editor/kit/messages'

export interface PageProps {
  ref?: React.Ref<object>
  onLoadStart?: (event: object) => void
  onLoadEnd?: (event: object) => void
  onMessage?: (event: {nativeEvent: {data: string}}) => void
}

const TEXT = 'Green for the door'
const NOTE = {
  text: TEXT,
  content: {
    type: 'doc',
    content: [{type: 'paragraph', content: [{type: 'text', text: TEXT}]}],
  } as NoteContent,
}

const STATE: EditorState = {
  ...emptyEditorState,
  isReady: true,
  isEditable: true,
  isEmpty: false,
  selection: {from: 1, to: 1},
}

const sendMessage = ({onMessage}: PageProps, message: NoteEditorMessage) =>
  onMessage?.({nativeEvent: {data: JSON.stringify(message)}})

/** Simulates that the page has loaded with a short note. */
export function loadPage(props: PageProps) {
  props.onLoadStart?.({nativeEvent: {}})
  props.onLoadEnd?.({nativeEvent: {}})
  sendMessage(props, {type: 'editor-ready', payload: NOTE})
  sendMessage(props, {type: 'stateUpdate', payload: STATE})
}

/** Responds only to read commands; edits are ignored. */
export function answerAsPage(script: string, props: PageProps) {
  const [, quoted] = /^window\.__tandeoReceive\((.*)\); true$/s.exec(script) ?? []
  const command = quoted && (JSON.parse(JSON.parse(quoted) as string) as NoteEditorCommand)
  if (!command || command.type !== 'read') return
  const payload = {requestId: command.payload.requestId, value: NOTE}
  setTimeout(() => sendMessage(props, {type: 'document-read', payload}))
}
