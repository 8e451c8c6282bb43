import type {Editor} from '@tiptap/core'
import type {Node} from '@tiptap/pm/model'
import type {EditorState} from '@tiptap/pm/state'
import type {NoteNode} from '@/data/types'

/** A shorter pause is one in the middle of a sentence. */
const PAUSE_MS = 1500

let isAppFieldFocused = false
export const setAppFieldFocused = (isElsewhere: boolean) => void (isAppFieldFocused = isElsewhere)

const visited = new WeakSet<Editor>()
const lastTyping = new WeakMap<Editor, number>()

export function trackEditorActivity(editor: Editor) {
  editor.on('focus', () => visited.add(editor))
  editor.on('update', () => lastTyping.set(editor, Date.now()))
}

/** The place of a last line that is still empty, else the very end. */
export function findEnd({content, lastChild}: Node): {from: number; to: number} {
  const isLineFree = lastChild?.type.name === 'paragraph' && lastChild.childCount === 0
  return {from: content.size - (isLineFree ? lastChild.nodeSize : 0), to: content.size}
}

/** The place below the paragraph or list in which the cursor stands. */
export function findPlaceBelow({selection: {$to}}: Pick<EditorState, 'selection'>): number {
  return $to.depth > 0 ? $to.after(1) : $to.pos
}

/** Somebody else's cursor stands in the same paragraph or list. */
function isBlockShared({view, state: {selection}}: Editor): boolean {
  const block = selection.$to.depth > 0 && view.nodeDOM(selection.$to.before(1))
  return block instanceof Element && block.querySelector('.collaboration-carets__caret') !== null
}

/**
 * At the cursor; the last of the blocks is a line to go on writing in. Where nobody has put a cursor yet, they
 * go to the end, and not before the first word. What took long to send must not tear apart what is being typed,
 * here or by somebody else, who would go on in the wrong half.
 */
export function insertBlocks(editor: Editor, blocks: NoteNode[]) {
  const isTyping = editor.isFocused && Date.now() - (lastTyping.get(editor) ?? 0) < PAUSE_MS
  if (isTyping) {
    const place = findPlaceBelow(editor.state)
    editor.commands.insertContentAt(place, blocks.slice(0, -1), {updateSelection: false})
    return
  }
  if (!visited.has(editor)) editor.commands.insertContentAt(findEnd(editor.state.doc), blocks)
  else if (isBlockShared(editor))
    editor.commands.insertContentAt(findPlaceBelow(editor.state), blocks)
  else editor.commands.insertContent(blocks)
  if (!isAppFieldFocused) editor.chain().focus().scrollIntoView().run()
}
