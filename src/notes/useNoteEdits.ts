import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Note, Workspace} from '@/data/types'
import {showAlert} from '@/platform/alerts'
import {notesScreenCopy} from './copy'
import {getNoteDeletionBlockReason} from './getNoteDeletionBlockReason'

/** Note actions shared by all screens that list notes. */
export function useNoteEdits() {
  const {user} = useAuth()
  const updateNote = useDataSelector(data => data.updateNote)
  const deleteNote = useDataSelector(data => data.deleteNote)
  const workspaces = useDataSelector(data => data.workspaces)
  return {
    /** Returns null if the store refuses; the pin then stays unchanged. */
    togglePinned: ({id, pinned}: Note): Promise<Note | null> =>
      updateNote({id, pinned: !pinned}).catch(() => null),
    /** Rejects with a message for the user, which the card shows. */
    move: ({id}: Note, workspace: Workspace | null): Promise<Note> =>
      updateNote({id, workspaceId: workspace?.id ?? null, workspace}),
    /** The store offers to undo the delete and reports a refusal by the service. */
    remove(note: Note) {
      const {deleteFailed} = notesScreenCopy
      const reason = getNoteDeletionBlockReason(note, user?.id, workspaces)
      if (reason) return showAlert(deleteFailed, reason)
      deleteNote(note.id).catch((error: unknown) => showErrorAlert(deleteFailed, error))
    },
  }
}
