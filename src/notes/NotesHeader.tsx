/*
 * Builds the title bar of the notes list: the search panel and the buttons for search, filters and
 * sorting. A dot on a button tells that its setting currently affects the list, so the user can
 * see this while the panels are closed.
 */
import {ListHeader} from '@/ui/listTools/ListHeader'
import type {SearchPanelProps} from '@/ui/listTools/SearchPanel'
import {TopActionButton} from '@/ui/listTools/TopActionButton'
import {notesScreenCopy} from './copy'
import type {NoteSortOrder} from './feed'

interface NotesHeaderProps {
  /**
   * The texts and the test ID are left out because they are filled in below, after the spread, so
   * they would win over passed ones.
   */
  search: Omit<SearchPanelProps, 'texts' | 'testID'>
  hasFilters: boolean
  sort: NoteSortOrder
  onOpenSearch: () => void
  onOpenFilters: () => void
  onOpenSort: () => void
}

export function NotesHeader({
  search,
  hasFilters,
  sort,
  onOpenSearch,
  onOpenFilters,
  onOpenSort,
}: NotesHeaderProps) {
  // The search text is trimmed first, so typing only spaces shows no dot. For sorting, 'recent'
  // counts as the unchanged order.
  return (
    <ListHeader
      title={notesScreenCopy.title}
      search={{
        ...search,
        testID: 'notes',
        texts: {
          search: notesScreenCopy.searchPlaceholder,
          placeholder: notesScreenCopy.searchPlaceholder,
          openAiSearch: notesScreenCopy.openAiSearch,
          clear: notesScreenCopy.clearSearch,
        },
      }}
    >
      <TopActionButton
        accessibilityLabel={notesScreenCopy.openSearch}
        icon="search-outline"
        showDot={search.text.trim() !== ''}
        onPress={onOpenSearch}
      />
      <TopActionButton
        accessibilityLabel={notesScreenCopy.filters}
        icon="filter-outline"
        showDot={hasFilters}
        onPress={onOpenFilters}
      />
      <TopActionButton
        accessibilityLabel={notesScreenCopy.sorting}
        icon="swap-vertical-outline"
        showDot={sort !== 'recent'}
        onPress={onOpenSort}
      />
    </ListHeader>
  )
}
