import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {UnderlinedTitle} from '../kit/UnderlinedTitle'
import {SearchPanel, type SearchPanelProps} from './SearchPanel'
import {TopActionButton} from './TopActionButton'

interface ListHeaderProps {
  /** The screen's own texts. */
  copy: SearchPanelProps['copy'] & {
    title: string
    openSearch: string
    filters: string
  }
  /** Begins the names for automated checks: "tasks" gives "tasks-search-input". */
  testID: string
  /** Opens over the whole header. */
  search: Omit<SearchPanelProps, 'copy' | 'testID'>
  hasFilters: boolean
  onOpenSearch: () => void
  onOpenFilters: () => void
  /** Without it there is no such button. */
  sort?: {label: string; isChanged: boolean; onOpen: () => void}
  /** Between the buttons; narrow enough for four of them when left out. */
  gap?: number
  /** `TopActionButton`s before and behind the three that every list has. */
  before?: ReactNode
  children?: ReactNode
}

const NARROW_GAP = 14 / 3

/** The top of a tab that can be searched. */
export const ListHeader = ({
  copy,
  testID,
  search,
  hasFilters,
  onOpenSearch,
  onOpenFilters,
  sort,
  gap = NARROW_GAP,
  before,
  children,
}: ListHeaderProps) => (
  <View style={styles.header}>
    <UnderlinedTitle>{copy.title}</UnderlinedTitle>
    {/* By keyboard somebody may go back to what the search lies on. */}
    <View style={[styles.actions, {gap}]} onFocus={search.isOpen ? search.onClose : undefined}>
      {before}
      <TopActionButton
        accessibilityLabel={copy.openSearch}
        icon="search-outline"
        showDot={search.text.trim() !== ''}
        onPress={onOpenSearch}
      />
      <TopActionButton
        accessibilityLabel={copy.filters}
        icon="filter-outline"
        showDot={hasFilters}
        onPress={onOpenFilters}
      />
      {sort && (
        <TopActionButton
          accessibilityLabel={sort.label}
          icon="swap-vertical-outline"
          showDot={sort.isChanged}
          onPress={sort.onOpen}
        />
      )}
      {children}
    </View>
    <SearchPanel {...search} copy={copy} testID={testID} />
  </View>
)

const styles = StyleSheet.create({
  header: {
    minHeight: 62,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
    zIndex: 1,
  },
  actions: {flexDirection: 'row'},
})
