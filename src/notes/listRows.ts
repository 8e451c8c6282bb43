import type {Note} from '@/data/types'
import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import type {NoteDayGroup} from './feed'

export type NoteRow =
  | {kind: 'day'; key: string; label: string; count: number; isFirst: boolean}
  | {kind: 'note'; key: string; note: Note}

// Memoized, so that rows of unchanged notes don't rerender.
const noteRow = memoizeByRecord((note: Note): NoteRow => ({kind: 'note', key: note.id, note}))

/** Flattens the groups into one list of headings and notes, for virtualization. */
export const buildNoteRows = (groups: readonly NoteDayGroup[]): NoteRow[] =>
  groups.flatMap(({id, label, notes}, index) => [
    {kind: 'day', key: `day:${id}`, label, count: notes.length, isFirst: index === 0},
    ...notes.map(noteRow),
  ])
