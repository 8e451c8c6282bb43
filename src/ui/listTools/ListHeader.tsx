import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {UnderlinedTitle} from '../kit/UnderlinedTitle'
import {SearchPanel, type SearchPanelProps} from './SearchPanel'

interface ListHeaderProps {
  title: string
  /** Opens over the whole header. */
  search: SearchPanelProps
  /** Between the buttons; narrow enough for four of them when left out. */
  gap?: number
  /** `TopActionButton`s. */
  children: ReactNode
}

/** The top of a tab that can be searched. */
export const ListHeader = ({title, search, gap = 14 / 3, children}: ListHeaderProps) => (
  <View style={styles.header}>
    <UnderlinedTitle>{title}</UnderlinedTitle>
    {/* By keyboard somebody may go back to what the search lies on. */}
    <View style={[styles.actions, {gap}]} onFocus={search.isOpen ? search.onClose : undefined}>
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
  actions: {flexDirection: 'row'},
})
