import type {Editor} from '@tiptap/core'
import type {NoteEditorCommand, NoteEditorCommands} from '../kit/messages'
import {handleAudioCommand} from './audioBlock'
import {type CollaborationStorage, handleCollaborationCommand} from './collaborationBridge'
import {canOpenUrl} from './extensions'
import {injectCss, injectScript} from './injections'
import {insertBlocks, setAppFieldFocused} from './insertBlocks'
import {setEditableKeepingFocus} from './setEditableKeepingFocus'
import {wrapUnknownBlocks} from './unknownBlocks'

/** Replaces only the range that differs, so that the cursor stays in place and recordings keep playing. */
function setContent(editor: Editor, {content, isUndoable}: NoteEditorCommands['set-content']) {
  const {doc, tr} = editor.state
  const next = editor.schema.nodeFromJSON(wrapUnknownBlocks(editor.schema, content))
  const start = doc.content.findDiffStart(next.content)
  const end = doc.content.findDiffEnd(next.content)
  if (start === null || !end) return
  // In repeated text, the differences found from the start and from the end can overlap.
  const overlap = Math.max(0, start - Math.min(end.a, end.b))
  tr.replace(start, end.a + overlap, next.slice(start, end.b + overlap))
  editor.view.dispatch(tr.setMeta('addToHistory', isUndoable))
}

function setLink(editor: Editor, address: string) {
  const chain = editor.chain().focus().extendMarkRange('link')
  if (address === '') return void chain.unsetLink().run()
  if (!canOpenUrl(address)) return
  const hasNoText = editor.state.selection.empty && !editor.isActive('link')
  if (!hasNoText) return void chain.setLink({href: address}).run()
  // Without selected text, the link shows its URL.
  const mark = {type: 'link', attrs: {href: address}}
  chain.insertContent({type: 'text', text: address, marks: [mark]}).run()
}

type Handlers = {
  [Type in keyof NoteEditorCommands]?: (editor: Editor, payload: NoteEditorCommands[Type]) => void
}

const handlers: Handlers = {
  'set-content': setContent,
  'set-selection': (editor, selection) => void editor.commands.setTextSelection(selection),
  'set-editable': setEditableKeepingFocus,
  'set-scroll-threshold': (editor, threshold) =>
    editor.view.setProps({scrollThreshold: threshold, scrollMargin: threshold}),
  focus: editor => void editor.commands.focus(),
  blur: editor => void editor.commands.blur(),
  'set-app-field-focused': (_editor, isFocused) => setAppFieldFocused(isFocused),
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
  // Followed by an empty paragraph to continue writing in.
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
