import type {Editor} from '@tiptap/core'
import type {Node} from '@tiptap/pm/model'
import type {NoteNode} from '@/data/types'

const visited = new WeakSet<Editor>()

export const watchCursor = (editor: Editor) => void editor.on('focus', () => visited.add(editor))

/** The place of a last line that is still empty, else the very end. */
export function findEnd({content, lastChild}: Node): {from: number; to: number} {
  const isLineFree = lastChild?.type.name === 'paragraph' && lastChild.childCount === 0
  return {from: content.size - (isLineFree ? lastChild.nodeSize : 0), to: content.size}
}

/** Where nobody has put a cursor yet, they go to the end, and not before the first word. */
export function insertBlocks(editor: Editor, blocks: NoteNode[]) {
  if (visited.has(editor)) editor.chain().focus().insertContent(blocks).run()
  else editor.chain().insertContentAt(findEnd(editor.state.doc), blocks).focus('end').run()
}
