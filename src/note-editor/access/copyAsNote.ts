import type {Note} from '@/data/types'
import {noteEditorCopy} from '../copy'
import type {NoteCopy} from '../kit/messages'

/** Words for a note that their writer can't open any more get one of their own. */
export const copyAsNote = (copy: NoteCopy): Partial<Note> => ({
  ...copy,
  title: [copy.title, noteEditorCopy.localCopy].filter(Boolean).join(' · '),
})
