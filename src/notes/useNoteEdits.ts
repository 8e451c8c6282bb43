import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Note, Workspace} from '@/data/types'
import {showAlert} from '@/platform/alerts'
import {notesScreenCopy} from './copy'
import {getNoteDeletionBlockReason} from './getNoteDeletionBlockReason'

/** What is done with a note on every screen that shows its row. */
export function useNoteEdits() {
  const {user} = useAuth()
  const updateNote = useDataSelector(data => data.updateNote)
  const deleteNote = useDataSelector(data => data.deleteNote)
  const workspaces = useDataSelector(data => data.workspaces)
  return {
    /** Null when the store refuses, which the row then shows by staying as it was. */
    togglePinned: ({id, pinned}: Note): Promise<Note | null> =>
      updateNote({id, pinned: !pinned}).catch(() => null),
    /** Fails in words: the row tells them. */
    move: ({id}: Note, workspace: Workspace | null): Promise<Note> =>
      updateNote({id, workspaceId: workspace?.id ?? null, workspace}),
    /** Can be undone for a while. What the service refuses later the store says itself. */
    remove(note: Note) {
      const {deleteFailed} = notesScreenCopy
      const reason = getNoteDeletionBlockReason(note, user?.id, workspaces)
      if (reason) return showAlert(deleteFailed, reason)
      deleteNote(note.id).catch((error: unknown) => showErrorAlert(deleteFailed, error))
    },
  }
}
