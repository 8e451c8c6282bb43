/** Speaks for the page in a note's web view, which has no place to run in here. */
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

const say = ({onMessage}: PageProps, message: NoteEditorMessage) =>
  onMessage?.({nativeEvent: {data: JSON.stringify(message)}})

/** The page has loaded, with a short note. */
export function loadPage(props: PageProps) {
  props.onLoadStart?.({nativeEvent: {}})
  props.onLoadEnd?.({nativeEvent: {}})
  say(props, {type: 'editor-ready', payload: NOTE})
  say(props, {type: 'stateUpdate', payload: STATE})
}

/** Only what is read has an answer; the note stays as it is. */
export function answerAsPage(script: string, props: PageProps) {
  const [, quoted] = /^window\.__tandeoReceive\((.*)\); true$/s.exec(script) ?? []
  const command = quoted && (JSON.parse(JSON.parse(quoted) as string) as NoteEditorCommand)
  if (!command || command.type !== 'read') return
  const {requestId, what} = command.payload
  const value = {note: NOTE, json: NOTE.content, text: NOTE.text, html: `<p>${NOTE.text}</p>`}[what]
  setTimeout(() => say(props, {type: 'document-read', payload: {requestId, value}}))
}
