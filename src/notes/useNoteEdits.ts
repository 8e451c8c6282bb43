import {useDataSelector} from '@/data/context'
import type {Note, Workspace} from '@/data/types'

const ignore = () => {}

/** What is done with a note on every screen that shows its row. */
export function useNoteEdits() {
  const updateNote = useDataSelector(data => data.updateNote)
  const deleteNote = useDataSelector(data => data.deleteNote)
  return {
    /** Null when the store refuses, which the row then shows by staying as it was. */
    togglePinned: ({id, pinned}: Note): Promise<Note | null> =>
      updateNote({id, pinned: !pinned}).catch(() => null),
    /** Fails in words: the row tells them. */
    move: ({id}: Note, workspace: Workspace | null): Promise<Note> =>
      updateNote({id, workspaceId: workspace?.id ?? null, workspace}),
    /** Can be undone for a while. What goes wrong the store says itself. */
    remove: ({id}: Note) => void deleteNote(id).catch(ignore),
  }
}
