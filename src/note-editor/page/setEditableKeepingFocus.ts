import type {Editor} from '@tiptap/core'

/** They had the cursor when they could no longer be written in. */
const interrupted = new WeakSet<object>()

/** Nobody has gone on elsewhere, in the page or in the app around it. */
const isFocusFree = () => document.hasFocus() && document.activeElement === document.body

/**
 * The browser takes the cursor out of a text that may only be read and doesn't give it back by itself: whoever
 * writes through a short failure would lose the next letters.
 */
export function setEditableKeepingFocus(
  editor: Pick<Editor, 'isEditable' | 'isFocused' | 'setEditable' | 'view'>,
  isEditable: boolean,
) {
  if (editor.isEditable === isEditable) return
  if (editor.isFocused) interrupted.add(editor)
  editor.setEditable(isEditable, false)
  if (isEditable && interrupted.delete(editor) && isFocusFree()) editor.view.focus()
}
