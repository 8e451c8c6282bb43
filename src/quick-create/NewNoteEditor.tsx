/*
 * Loads the note editor on demand and connects it to the data store for one note held by the
 * parent. Each update goes back through onChange as the new note, and closing passes null and then
 * refreshes the data.
 */
import {useDataSelector} from '@/data/context'
import {findRecordWorkspace} from '@/data/model/recordWorkspace'
import type {Note} from '@/data/types'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {lazyComponent} from '@/ui/lazyComponent'

const NoteEditorSheet = lazyComponent(
  () => import('@/note-editor/NoteEditorSheet'),
  'NoteEditorSheet',
)

interface NewNoteProps {
  note: Note
  /** Called with null when the editor was closed. */
  onChange: (note: Note | null) => void
}

/** Editor of a new note. It stays open after the quick create sheet has closed. */
export function NewNoteEditor({note, onChange}: NewNoteProps) {
  const workspaces = useDataSelector(data => data.workspaces)
  const createNote = useSaveWithTutorialAction(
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
  // The key ties the editor's state to the note's id: an updated copy of the same note keeps it,
  // another note resets it.
  return (
    <NoteEditorSheet
      key={note.id}
      visible
      note={note}
      workspace={findRecordWorkspace(note, workspaces)}
      createNote={createNote}
      updateNote={updateNote}
      deleteNote={deleteNote}
      onClose={close}
      onNoteUpdated={onChange}
      onDeleted={noteId => {
        // Deletion ends like closing, but only when the deleted note is the one being edited.
        if (noteId === note.id) close()
      }}
    />
  )
}
