import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {UnderlinedTitle} from '../kit/UnderlinedTitle'
import {SearchPanel, type SearchPanelProps} from './SearchPanel'
import {TopActionButton} from './TopActionButton'

interface ListHeaderProps {
  copy: SearchPanelProps['copy'] & {
    title: string
    openSearch: string
    filters: string
  }
  /** Prefix of the test IDs: "tasks" gives "tasks-search-input". */
  testID: string
  /** The search panel, which covers the header when open. */
  search: Omit<SearchPanelProps, 'copy' | 'testID'>
  hasFilters: boolean
  onOpenSearch: () => void
  onOpenFilters: () => void
  /** Adds a sort button. */
  sort?: {label: string; isChanged: boolean; onOpen: () => void}
  /** Space between the buttons. The default fits four buttons. */
  gap?: number
  /** `TopActionButton`s before the default buttons; `children` are rendered after them. */
  before?: ReactNode
  children?: ReactNode
}

const NARROW_GAP = 14 / 3

/** Header of a tab with search and filters. */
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
    {/* Closes the search panel when keyboard focus moves to the buttons below it. */}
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
