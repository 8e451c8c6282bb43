/** Where the device keeps what of notes the service doesn't have. It goes when the account's data go. */
export const noteStorageKeys = {
  /** The new note that is being written. */
  draft: (userId: string) => `tandeo.note-draft.${userId}`,
  /** The last words in a saved one. */
  typing: (userId: string) => `tandeo.note-typing.${userId}`,
  /** The transcripts of recordings that aren't in their notes yet. */
  transcripts: (userId: string) => `tandeo.note-transcripts.${userId}`,
  /** Edits of shared notes. */
  unsentEdits: (userId: string) => `tandeo.note-unsent-edits.${userId}`,
  /** What was typed before a note was written together. */
  copy: (userId: string, noteId: string) => `tandeo.note-collaboration-copy.${userId}.${noteId}`,
}

export const listNoteStorageKeys = (userId: string, notes: readonly {id: string}[]): string[] => [
  noteStorageKeys.draft(userId),
  noteStorageKeys.typing(userId),
  noteStorageKeys.transcripts(userId),
  noteStorageKeys.unsentEdits(userId),
  ...notes.map(({id}) => noteStorageKeys.copy(userId, id)),
]
