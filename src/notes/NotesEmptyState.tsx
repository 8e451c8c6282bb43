import {EmptyState} from '@/ui/kit/EmptyState'
import {EmptyStateActions} from '@/ui/small/EmptyStateActions'
import {notesScreenCopy} from './copy'
import type {NotesTab} from './feed'

interface NotesEmptyStateProps {
  currentTab: NotesTab
  hasActiveSearchOrFilters: boolean
  onCreateNote: () => void
  onResetFilters: () => void
  onShowAll: () => void
}

const TITLES = {
  all: 'emptyAll',
  notes: 'emptyText',
  meetings: 'emptyMeetings',
  pinned: 'emptyPinned',
} as const

export function NotesEmptyState({
  currentTab,
  hasActiveSearchOrFilters,
  onCreateNote,
  onResetFilters,
  onShowAll,
}: NotesEmptyStateProps) {
  const create = {label: notesScreenCopy.newNote, onPress: onCreateNote}
  return hasActiveSearchOrFilters ? (
    <EmptyState
      icon="magnify"
      title={notesScreenCopy.emptyFiltered}
      text={notesScreenCopy.emptyFilteredHint}
      action={
        <EmptyStateActions
          primary={{
            label: notesScreenCopy.resetFilters,
            icon: 'refresh-outline',
            onPress: onResetFilters,
          }}
          secondary={[{...create, icon: 'document-text-outline'}]}
        />
      }
    />
  ) : (
    <EmptyState
      icon="note-text-outline"
      title={notesScreenCopy[TITLES[currentTab]]}
      text={notesScreenCopy.emptyAllHint}
      action={
        <EmptyStateActions
          primary={{...create, icon: 'add'}}
          secondary={
            currentTab === 'all'
              ? []
              : [{label: notesScreenCopy.allNotes, icon: 'documents-outline', onPress: onShowAll}]
          }
        />
      }
    />
  )
}
