import type {Editor} from '@tiptap/core'
import type {Node} from '@tiptap/pm/model'
import type {EditorState} from '@tiptap/pm/state'
import type {NoteNode} from '@/data/types'

/** After a shorter pause the user counts as still typing. */
const TYPING_PAUSE_MS = 1500

let isAppFieldFocused = false
export const setAppFieldFocused = (isFocused: boolean) => void (isAppFieldFocused = isFocused)

const focusedEditors = new WeakSet<Editor>()
const lastTypedAt = new WeakMap<Editor, number>()

export function trackEditorActivity(editor: Editor) {
  editor.on('focus', () => focusedEditors.add(editor))
  editor.on('update', () => lastTypedAt.set(editor, Date.now()))
}

/** Returns the range of an empty last paragraph, or else the end of the document. */
export function findNoteEnd({content, lastChild}: Node): {from: number; to: number} {
  const isLineEmpty = lastChild?.type.name === 'paragraph' && lastChild.childCount === 0
  return {from: content.size - (isLineEmpty ? lastChild.nodeSize : 0), to: content.size}
}

/** Returns the position after the top-level block that contains the cursor. */
export function findPositionBelow({selection: {$to}}: Pick<EditorState, 'selection'>): number {
  return $to.depth > 0 ? $to.after(1) : $to.pos
}

/** Returns whether another user's cursor is in the same top-level block. */
function isBlockShared({view, state: {selection}}: Editor): boolean {
  const block = selection.$to.depth > 0 && view.nodeDOM(selection.$to.before(1))
  return block instanceof Element && block.querySelector('.collaboration-carets__caret') !== null
}

/**
 * Inserts the blocks at the cursor, or at the end if the editor has never had the focus. While this user or another one
 * types in the block at the cursor, they are inserted below it, so that they don't split the text. The last of `blocks`
 * is an empty paragraph to continue writing in.
 */
export function insertBlocks(editor: Editor, blocks: NoteNode[]) {
  const isTyping = editor.isFocused && Date.now() - (lastTypedAt.get(editor) ?? 0) < TYPING_PAUSE_MS
  if (isTyping) {
    const position = findPositionBelow(editor.state)
    editor.commands.insertContentAt(position, blocks.slice(0, -1), {updateSelection: false})
    return
  }
  if (!focusedEditors.has(editor))
    editor.commands.insertContentAt(findNoteEnd(editor.state.doc), blocks)
  else if (isBlockShared(editor))
    editor.commands.insertContentAt(findPositionBelow(editor.state), blocks)
  else editor.commands.insertContent(blocks)
  if (!isAppFieldFocused) editor.chain().focus().scrollIntoView().run()
}
