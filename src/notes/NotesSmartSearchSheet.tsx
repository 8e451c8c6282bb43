import type {Note} from '@/data/types'
import {noteSearch} from '@/search/results'
import {type SearchSheetProps, SmartSearchSheet} from '@/search/SmartSearchSheet'
import {useFetchNote} from './useFetchNote'

interface NotesSmartSearchSheetProps extends SearchSheetProps {
  /** The stored notes, used to find the records of search results. */
  notes: readonly Note[]
  /** `note` is the full record, fetched from the service if this device lacks it. */
  onOpenNote: (noteId: string, note: Note) => void
}

export function NotesSmartSearchSheet({notes, onOpenNote, ...sheet}: NotesSmartSearchSheetProps) {
  const readNote = useFetchNote()
  return (
    <SmartSearchSheet
      {...sheet}
      kind={noteSearch}
      findStored={id => notes.find(note => note.id === id)}
      readRecord={readNote}
      onOpen={onOpenNote}
    />
  )
}
