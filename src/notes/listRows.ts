import type {Note} from '@/data/types'
import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import type {NoteDayGroup} from './feed'

export type NoteRow =
  | {kind: 'day'; key: string; label: string; count: number; isFirst: boolean}
  | {kind: 'note'; key: string; note: Note}

// The same row for as long as the note is the same, which spares the list from drawing it again.
const noteRow = memoizeByRecord((note: Note): NoteRow => ({kind: 'note', key: note.id, note}))

/** The days and their notes one below the other, so that only what is in view is drawn. */
export const buildNoteRows = (groups: readonly NoteDayGroup[]): NoteRow[] =>
  groups.flatMap(({id, label, notes}, index) => [
    {kind: 'day', key: `day:${id}`, label, count: notes.length, isFirst: index === 0},
    ...notes.map(noteRow),
  ])
