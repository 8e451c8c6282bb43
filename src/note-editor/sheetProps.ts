import type {Note, Workspace} from '@/data/types'

export interface NoteEditorSheetProps {
  visible: boolean
  /** A saved note, or a draft made by `createDraftNote`. Key the sheet by its id. */
  note: Note
  workspace?: Workspace | null
  /** The sheet has closed and the note stays. */
  onClose: () => void
  /** The note as it was saved, or as it stands here when saving failed. */
  onNoteUpdated: (note: Note) => void
  /** The sheet has closed after its note was deleted. */
  onDeleted: (noteId: string) => void
  /** Without it a draft can't become a note. */
  createNote?: (note: Partial<Note>) => Promise<Note>
  updateNote: (change: Partial<Note> & {id: string}) => Promise<Note>
  deleteNote: (noteId: string) => Promise<void>
  /** Offers to search all notes by their meaning. */
  onOpenNotesAISearch?: (query: string) => void
}
