import FileText from 'lucide-react-native/icons/file-text'
import type {Note, Workspace} from '@/data/types'
import {noteSearch} from '@/search/results'
import {SmartSearchSheet} from '@/search/SmartSearchSheet'
import {useSmartSearch} from '@/search/useSmartSearch'
import {useReadNote} from './useReadNote'

interface NotesSmartSearchSheetProps {
  visible: boolean
  initialQuery?: string
  /** The notes on the device, which the hits are looked up in. */
  notes: readonly Note[]
  workspaces: readonly Workspace[]
  onClose: () => void
  /** `note` is the whole record, read from the service where the device lacks it. */
  onOpenNote: (noteId: string, note: Note) => void
}

/** Finds notes by what they mean, in every project. */
export function NotesSmartSearchSheet({
  notes,
  workspaces,
  onOpenNote,
  ...sheet
}: NotesSmartSearchSheetProps) {
  const search = useSmartSearch(noteSearch, id => notes.find(note => note.id === id), workspaces)
  const readNote = useReadNote()
  return (
    <SmartSearchSheet
      {...sheet}
      kind="notes"
      icon={FileText}
      height="82%"
      bottomSpace={144}
      search={search}
      readRecord={readNote}
      onOpen={onOpenNote}
    />
  )
}
