import type {Editor} from '@tiptap/core'
import type {NoteCollaborationSession, NoteEditorCommand} from '../kit/messages'
import {setEditableKeepingFocus} from './setEditableKeepingFocus'

/** What the page knows of the session; it outlives the editor that shows the note until it is joined. */
export interface CollaborationStorage {
  /** The shared document's own facts, its title among them, once there are any. */
  meta: {set: (key: string, value: string) => unknown} | null
  /** A title that came before `meta`. */
  pendingTitle: string | null
  session: NoteCollaborationSession | null
  onSessionChange: ((session: NoteCollaborationSession) => void) | null
}

export const createCollaborationStorage = (): CollaborationStorage => ({
  meta: null,
  pendingTitle: null,
  session: null,
  onSessionChange: null,
})

function applySession(
  editor: Editor,
  storage: CollaborationStorage,
  session: NoteCollaborationSession | undefined,
) {
  if (typeof session?.canEdit !== 'boolean' || typeof session.canSeedInitialContent !== 'boolean')
    return
  storage.session = session
  storage.onSessionChange?.(session)
  setEditableKeepingFocus(editor, session.canEdit)
}

function applyTitle(storage: CollaborationStorage, title: unknown) {
  if (storage.session?.canEdit === false || typeof title !== 'string') return
  if (storage.meta) storage.meta.set('title', title)
  else storage.pendingTitle = title
}

/** Whether the command was one of collaboration, or of undoing, which depends on it. */
export function handleCollaborationCommand(
  editor: Editor,
  storage: CollaborationStorage,
  {type, payload}: NoteEditorCommand,
): boolean {
  switch (type) {
    case 'tandeo-collaboration-set-session':
      applySession(editor, storage, payload)
      return true
    case 'tandeo-collaboration-set-title':
      applyTitle(storage, payload)
      return true
    case 'tandeo-collaboration-undo':
      editor.commands.focus()
      editor.commands.undo()
      return true
    case 'tandeo-collaboration-redo':
      editor.commands.focus()
      editor.commands.redo()
      return true
    default:
      return false
  }
}
