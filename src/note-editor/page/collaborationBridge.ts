import type {Editor} from '@tiptap/core'
import type {NoteCollaborationSession, NoteEditorCommand} from '../kit/messages'
import {setEditableKeepingFocus} from './setEditableKeepingFocus'

/**
 * The editor page's collaboration state. It outlives the first editor, which only shows the note until the page has
 * joined the shared document.
 */
export interface CollaborationStorage {
  /** The shared document's metadata, such as its title; null until the editor page has joined. */
  meta: {set: (key: string, value: string) => unknown} | null
  /** A title that the app sent before the page had joined the shared document. It is applied then. */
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

/** Runs commands for collaboration and undo. Returns false for other commands. */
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
