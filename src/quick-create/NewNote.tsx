/*
 * Connects the note editor to the data store for one note held by the parent. Updates replace the
 * parent's note through onChange, and closing or deleting it passes null, which is the parent's
 * cue to unmount this component.
 */
import {useDataSelector} from '@/data/context'
import {projectOf} from '@/data/model/projectOf'
import type {Note} from '@/data/types'
import {useTicking} from '@/onboarding/useTicking'
import {whenNeeded} from '@/ui/whenNeeded'

const NoteEditorSheet = whenNeeded(() => import('@/note-editor/NoteEditorSheet'), 'NoteEditorSheet')

interface NewNoteProps {
  note: Note
  /** Null when it has been closed. */
  onChange: (note: Note | null) => void
}

/** A note written by hand, which stays open when quick create has gone. */
export function NewNote({note, onChange}: NewNoteProps) {
  const workspaces = useDataSelector(data => data.workspaces)
  const createNote = useTicking(
    'note',
    useDataSelector(data => data.createNote),
  )
  const updateNote = useDataSelector(data => data.updateNote)
  const deleteNote = useDataSelector(data => data.deleteNote)
  const refreshAfterEdit = useDataSelector(data => data.refreshAfterEdit)
  const close = () => {
    onChange(null)
    refreshAfterEdit()
  }
  // An update with the same id keeps the editor mounted, while a note with another id starts a
  // fresh one.
  return (
    <NoteEditorSheet
      key={note.id}
      visible
      note={note}
      workspace={projectOf(note, workspaces)}
      createNote={createNote}
      updateNote={updateNote}
      deleteNote={deleteNote}
      onClose={close}
      onNoteUpdated={onChange}
      onDeleted={noteId => {
        // Deleting some other note must not close this one.
        if (noteId === note.id) close()
      }}
    />
  )
}
