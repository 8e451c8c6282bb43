import type {Editor} from '@tiptap/core'
import type {NoteContent} from '@/data/types'
import type {NoteEditorCommand, NoteEditorCommands} from '../kit/messages'
import {handleAudioCommand} from './audioBlock'
import {type CollaborationStorage, handleCollaborationCommand} from './collaborationBridge'
import {canOpen} from './extensions'
import {injectCss, injectScript} from './injections'
import {insertBlocks} from './insertBlocks'
import {wrapUnknownBlocks} from './unknownBlocks'

/** Replaces only what differs, so that the cursor stays and recordings play on. */
export function setContent(editor: Editor, content: NoteContent) {
  const {doc, tr} = editor.state
  const next = editor.schema.nodeFromJSON(wrapUnknownBlocks(editor.schema, content))
  const start = doc.content.findDiffStart(next.content)
  const end = doc.content.findDiffEnd(next.content)
  if (start === null || !end) return
  // The same piece may count to both sides, where text repeats itself.
  const overlap = Math.max(0, start - Math.min(end.a, end.b))
  editor.view.dispatch(tr.replace(start, end.a + overlap, next.slice(start, end.b + overlap)))
}

function setLink(editor: Editor, address: string) {
  const chain = editor.chain().focus().extendMarkRange('link')
  if (address === '') chain.unsetLink().run()
  else if (canOpen(address)) chain.setLink({href: address}).run()
  // What is typed as "example.com" is meant as a page.
  else if (!/^[a-z][a-z0-9+.-]*:(?!\d)/i.test(address))
    chain.setLink({href: `https://${address}`}).run()
}

type Handlers = {
  [Type in keyof NoteEditorCommands]?: (editor: Editor, payload: NoteEditorCommands[Type]) => void
}

const handlers: Handlers = {
  'set-content': setContent,
  'set-selection': (editor, selection) => void editor.commands.setTextSelection(selection),
  'set-editable': (editor, isEditable) => {
    if (editor.isEditable !== isEditable) editor.setEditable(isEditable, false)
  },
  'set-scroll-threshold': (editor, threshold) =>
    editor.view.setProps({scrollThreshold: threshold, scrollMargin: threshold}),
  focus: editor => void editor.commands.focus(),
  blur: editor => void editor.commands.blur(),
  'toggle-heading': (editor, level) =>
    void editor
      .chain()
      .focus()
      .toggleHeading({level: level as 1 | 2 | 3 | 4})
      .run(),
  'toggle-mark': (editor, mark) => void editor.chain().focus().toggleMark(mark).run(),
  'toggle-block': (editor, block) => {
    const chain = editor.chain().focus()
    if (block === 'blockquote') chain.toggleBlockquote().run()
    else chain.toggleList(block, block === 'taskList' ? 'taskItem' : 'listItem').run()
  },
  'set-link': setLink,
  'set-color': (editor, color) => {
    const chain = editor.chain().focus()
    if (color) chain.setColor(color).run()
    else chain.unsetColor().run()
  },
  'set-highlight': (editor, color) => {
    const chain = editor.chain().focus()
    if (color) chain.setHighlight({color}).run()
    else chain.unsetHighlight().run()
  },
  // With a line after it to go on writing in.
  'insert-image': (editor, src) =>
    insertBlocks(editor, [{type: 'image', attrs: {src}}, {type: 'paragraph'}]),
  'inject-css': (_editor, style) => injectCss(style),
  'inject-script': (_editor, script) => injectScript(script),
}

export function runCommand(
  editor: Editor,
  collaboration: CollaborationStorage,
  command: NoteEditorCommand,
) {
  if (handleCollaborationCommand(editor, collaboration, command)) return
  if (handleAudioCommand(editor, command)) return
  const handle = handlers[command.type] as ((editor: Editor, payload: unknown) => void) | undefined
  handle?.(editor, command.payload)
}
