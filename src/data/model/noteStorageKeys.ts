/** Storage keys of note data that the service doesn't have yet. They are deleted with the account's data. */
export const noteStorageKeys = {
  /** The draft of a new note. */
  draft: (userId: string) => `tandeo.note-draft.${userId}`,
  /** Unsaved edits of an existing note. */
  typing: (userId: string) => `tandeo.note-typing.${userId}`,
  /** Transcripts that haven't been added to their notes yet. */
  transcripts: (userId: string) => `tandeo.note-transcripts.${userId}`,
  /** Unsent edits of shared notes. */
  unsentEdits: (userId: string) => `tandeo.note-unsent-edits.${userId}`,
  /** A copy of the local text from before the note became shared. */
  copy: (userId: string, noteId: string) => `tandeo.note-collaboration-copy.${userId}.${noteId}`,
}

export const listNoteStorageKeys = (userId: string, notes: readonly {id: string}[]): string[] => [
  noteStorageKeys.draft(userId),
  noteStorageKeys.typing(userId),
  noteStorageKeys.transcripts(userId),
  noteStorageKeys.unsentEdits(userId),
  ...notes.map(({id}) => noteStorageKeys.copy(userId, id)),
]
