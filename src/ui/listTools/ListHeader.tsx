import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {UnderlinedTitle} from '../kit/UnderlinedTitle'
import {SearchPanel, type SearchPanelProps} from './SearchPanel'

interface ListHeaderProps {
  title: string
  /** Opens over the whole header. */
  search: SearchPanelProps
  /** `TopActionButton`s. */
  children: ReactNode
}

/** The top of a tab that shows a list. */
export const ListHeader = ({title, search, children}: ListHeaderProps) => (
  <View style={styles.header}>
    <UnderlinedTitle>{title}</UnderlinedTitle>
    {/* By keyboard somebody may go back to what the search lies on. */}
    <View style={styles.actions} onFocus={search.isOpen ? search.onClose : undefined}>
      {children}
    </View>
    <SearchPanel {...search} />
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
  // Four buttons take 174 points.
  actions: {flexDirection: 'row', gap: 14 / 3},
})
