import type {Editor} from '@tiptap/core'
import type {EditorState} from '../kit/messages'

/** Returns a function that checks whether undo or redo is possible. Some editors lack these commands. */
function createCan(editor: Editor) {
  const commands = editor.can()
  return (name: 'undo' | 'redo') => typeof commands[name] === 'function' && commands[name]()
}

export function readEditorState(editor: Editor): EditorState {
  const {from, to} = editor.state.selection
  const can = createCan(editor)
  const link: unknown = editor.getAttributes('link').href
  return {
    isReady: true,
    isFocused: editor.isFocused,
    isEditable: editor.isEditable,
    isEmpty: editor.isEmpty,
    selection: {from, to},
    canUndo: can('undo'),
    canRedo: can('redo'),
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
