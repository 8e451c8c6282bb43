/*
 * Chooses the words and buttons for a notes list with nothing to show, and leaves the layout to
 * ListEmptyState.
 */
import {ListEmptyState} from '@/ui/listTools/ListEmptyState'
import {notesScreenCopy} from './copy'
import type {NotesTab} from './feed'

interface NotesEmptyStateProps {
  currentTab: NotesTab
  hasActiveSearchOrFilters: boolean
  onCreateNote: () => void
  onResetFilters: () => void
  onShowAll: () => void
}

/**
 * The values are keys of notesScreenCopy, not texts: for the tab 'notes' the title is
 * notesScreenCopy.emptyText.
 */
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
  // On the 'all' tab the show-all button is left out, since it would lead to the tab that is
  // already open.
  return (
    <ListEmptyState
      isFiltered={hasActiveSearchOrFilters}
      copy={notesScreenCopy}
      icon="note-text-outline"
      title={notesScreenCopy[TITLES[currentTab]]}
      create={{
        label: notesScreenCopy.newNote,
        filteredIcon: 'document-text-outline',
        onPress: onCreateNote,
      }}
      showAll={
        currentTab === 'all'
          ? undefined
          : {label: notesScreenCopy.allNotes, icon: 'documents-outline', onPress: onShowAll}
      }
      onResetFilters={onResetFilters}
    />
  )
}
