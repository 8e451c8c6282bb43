import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'

export type NoteOperations = Pick<
  DataOperations,
  'createNote' | 'upsertNote' | 'updateNote' | 'deleteNote'
>

export function createNoteOperations(core: StoreCore): NoteOperations {
  const notYet = async (): Promise<never> => {
    core.requireAuthenticated()
    throw new Error(dataCopy.errors.tryAgain)
  }
  return {
    createNote: notYet,
    upsertNote(note) {
      core.update(({notes}) => ({
        notes: [...notes.filter(({id}) => id !== note.id), core.withSynced(note)],
      }))
    },
    updateNote: notYet,
    deleteNote: notYet,
  }
}
