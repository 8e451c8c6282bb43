import type {ReactElement} from 'react'
import {RefreshControl, StyleSheet, View} from 'react-native'
import {usePullToRefreshProps} from '../kit/pullToRefreshProps'
import type {usePullRefresh} from '../kit/usePullRefresh'
import {ListCell} from '../ListCell'
import {useClosingRows} from '../useClosingRows'
import {WindowedList} from '../WindowedList'

export interface TabListFrame {
  /** Scrolls away with the rows. */
  header?: ReactElement
  /** Stands below the header while there are no rows. */
  placeholder?: ReactElement
  /** Without it there is nothing to pull. */
  pullRefresh?: ReturnType<typeof usePullRefresh>
}

interface TabListProps<Row extends {key: string}> extends TabListFrame {
  rows: readonly Row[]
  renderRow: (row: Row) => ReactElement
  /** The view of a row that has gone is handed on only to one of the same type. */
  typeOf: (row: Row) => string
  /** In points, for a button that floats over the list's end. */
  roomBelow?: number
}

/** A whole tab as one list of rows, of which only those in view are drawn. */
export function TabList<Row extends {key: string}>({
  rows: allRows,
  renderRow,
  typeOf,
  roomBelow = 0,
  header,
  placeholder,
  pullRefresh,
}: TabListProps<Row>) {
  const refreshColors = usePullToRefreshProps()
  const {list, rows} = useClosingRows(allRows)
  return (
    <WindowedList
      ref={list}
      data={rows}
      renderItem={({item}) => renderRow(item)}
      keyExtractor={keyOf}
      getItemType={typeOf}
      CellRendererComponent={ListCell}
      ListHeaderComponent={header}
      ListEmptyComponent={placeholder}
      ListFooterComponent={<View style={{height: TAB_BAR_ROOM + roomBelow}} />}
      contentContainerStyle={styles.content}
      showsVerticalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      // A record that arrives above the others should be seen, not scrolled past.
      maintainVisibleContentPosition={alwaysFromTheTop}
      onScrollBeginDrag={pullRefresh?.onPullBegin}
      onScrollEndDrag={pullRefresh?.onPullEnd}
      onScroll={pullRefresh?.onPullScroll}
      // Always there: a list that gets one later starts anew, with its header and what is typed there.
      refreshControl={
        <RefreshControl
          enabled={pullRefresh !== undefined}
          refreshing={pullRefresh?.refreshing ?? false}
          onRefresh={pullRefresh?.onRefresh}
          {...refreshColors}
        />
      }
    />
  )
}

const alwaysFromTheTop = {disabled: true}

const keyOf = ({key}: {key: string}) => key

/** Keeps the last row clear of the tab bar. */
const TAB_BAR_ROOM = 96

const styles = StyleSheet.create({content: {paddingHorizontal: 8}})
