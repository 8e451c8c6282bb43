import type {Note, Workspace} from '@/data/types'

export interface NoteEditorSheetProps {
  visible: boolean
  /** A saved note, or a draft from `createDraftNote`. */
  note: Note
  workspace?: Workspace | null
  /** Called when the sheet has closed and the note still exists. */
  onClose: () => void
  /** Called with the saved note, or with the local version if saving failed. */
  onNoteUpdated: (note: Note) => void
  /** Called when the sheet has closed because its note was deleted. */
  onDeleted: (noteId: string) => void
  /** Creates a note from a draft. If undefined, a draft can't be saved. */
  createNote?: (note: Partial<Note>) => Promise<Note>
  updateNote: (change: Partial<Note> & {id: string}) => Promise<Note>
  deleteNote: (noteId: string) => Promise<void>
  /** Opens AI search in all notes. If undefined, the AI menu doesn't offer it. */
  onOpenNotesAISearch?: (query: string) => void
}
