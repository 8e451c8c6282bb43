import type {Editor} from '@tiptap/core'
import type {EditorState} from '../kit/messages'

/** Whether the command can run now; an editor without it can't. */
function can(editor: Editor, command: 'undo' | 'redo'): boolean {
  const commands = editor.can()
  return typeof commands[command] === 'function' && commands[command]()
}

export function readState(editor: Editor): EditorState {
  const {from, to} = editor.state.selection
  const link: unknown = editor.getAttributes('link').href
  return {
    isReady: true,
    isFocused: editor.isFocused,
    isEditable: editor.isEditable,
    isEmpty: editor.isEmpty,
    selection: {from, to},
    canUndo: can(editor, 'undo'),
    canRedo: can(editor, 'redo'),
    headingLevel: editor.isActive('heading')
      ? Number(editor.getAttributes('heading').level)
      : undefined,
    isBulletListActive: editor.isActive('bulletList'),
    isOrderedListActive: editor.isActive('orderedList'),
    isTaskListActive: editor.isActive('taskList'),
    isBlockquoteActive: editor.isActive('blockquote'),
    isBoldActive: editor.isActive('bold'),
    isItalicActive: editor.isActive('italic'),
    isStrikeActive: editor.isActive('strike'),
    isUnderlineActive: editor.isActive('underline'),
    isCodeActive: editor.isActive('code'),
    isLinkActive: editor.isActive('link'),
    activeLink: typeof link === 'string' ? link : undefined,
  }
}
