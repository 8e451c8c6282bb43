import type {Note} from '@/data/types'
import {noteEditorCopy} from '../copy'
import type {NoteCopy} from '../kit/messages'

/** Returns a new note with the user's edits of a note that they can't open any more. */
export const copyAsNote = (copy: NoteCopy): Partial<Note> => ({
  ...copy,
  title: [copy.title, noteEditorCopy.localCopy].filter(Boolean).join(' · '),
})
