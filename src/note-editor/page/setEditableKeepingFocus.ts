import type {Editor} from '@tiptap/core'

/** Editors that had the focus when they became read-only. */
const interrupted = new WeakSet<object>()

/** Returns whether nothing else has the focus, in the editor page or in the app around it. */
const isFocusFree = () => document.hasFocus() && document.activeElement === document.body

/**
 * Sets whether the editor is editable. Browsers remove the focus from text that becomes read-only and don't restore it,
 * so this does. Otherwise the user would lose letters after a short disconnect.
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
