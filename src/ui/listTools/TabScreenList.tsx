import {type ReactElement, useState} from 'react'
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  RefreshControl,
  useWindowDimensions,
  View,
} from 'react-native'
import {whenIdle} from '@/platform/idle'
import {usePullToRefreshProps} from '../kit/pullToRefreshProps'
import type {usePullRefresh} from '../kit/usePullRefresh'
import {ListCell} from '../rows/ListCell'
import {useAnimatedRowRemoval} from '../rows/useAnimatedRowRemoval'
import {useLatestCallback} from '../useLatestCallback'
import {WindowedList} from '../rows/WindowedList'
import {isNearEnd} from './isNearEnd'

export interface TabScreenListFrame {
  /** Scrolls away with the rows. */
  header?: ReactElement
  /** Stands below the header while there are no rows. */
  placeholder?: ReactElement
  /** Without it there is nothing to pull. */
  pullRefresh?: ReturnType<typeof usePullRefresh>
}

interface TabScreenListProps<Row extends {key: string}> extends TabScreenListFrame {
  rows: readonly Row[]
  renderRow: (row: Row) => ReactElement
  /** The view of a row that has gone is handed on only to one of the same type. */
  typeOf: (row: Row) => string
  /** In points, for a button that floats over the list's end. */
  roomBelow?: number
  /** Keeps the rows in the middle of a wide screen. */
  maxWidth?: number
  /** Below the last row. */
  footer?: ReactElement
  /** So many points are left below what is in view, or fewer: time for older rows. */
  nearEnd?: {distance: number; onReach: () => void}
  testID?: string
}

/** A whole tab as one list of rows, of which only those in view are drawn. */
export function TabScreenList<Row extends {key: string}>({
  rows: allRows,
  renderRow,
  typeOf,
  roomBelow = 0,
  maxWidth = Infinity,
  footer,
  nearEnd,
  testID,
  header,
  placeholder,
  pullRefresh,
}: TabScreenListProps<Row>) {
  const refreshColors = usePullToRefreshProps()
  const {list, rows} = useAnimatedRowRemoval(allRows)
  const {width} = useWindowDimensions()
  const [isWindowFull, setWindowFull] = useState(false)
  // A scroll view that gets a new handler in the middle of a drag would lose its place.
  const onScroll = useLatestCallback((event: NativeSyntheticEvent<NativeScrollEvent>) => {
    pullRefresh?.onPullScroll(event)
    if (nearEnd && isNearEnd(event, nearEnd.distance)) nearEnd.onReach()
  })
  return (
    <WindowedList
      ref={list}
      testID={testID}
      data={rows}
      renderItem={({item}) => renderRow(item)}
      keyExtractor={keyOf}
      getItemType={typeOf}
      CellRendererComponent={ListCell}
      overrideProps={windowAtOnce}
      // What can't be seen yet is drawn once the rows in view can be used.
      drawDistance={isWindowFull ? DRAWN_AHEAD : NOTHING_AHEAD}
      onLoad={() => void whenIdle().then(() => setWindowFull(true))}
      ListHeaderComponent={header}
      ListEmptyComponent={placeholder}
      ListFooterComponent={
        <>
          {footer}
          <View style={{height: TAB_BAR_ROOM + roomBelow}} />
        </>
      }
      contentContainerStyle={{paddingHorizontal: SIDES + Math.max(0, (width - maxWidth) / 2)}}
      showsVerticalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
      // A record that arrives above the others should be seen, not scrolled past.
      maintainVisibleContentPosition={alwaysFromTheTop}
      onScrollBeginDrag={pullRefresh?.onPullBegin}
      onScrollEndDrag={pullRefresh?.onPullEnd}
      onScroll={onScroll}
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

/** The package would begin with two rows and measure again after each further two. */
const windowAtOnce = {initialDrawBatchSize: 20}

/** In points above and below what is in view. */
const DRAWN_AHEAD = 250
/** Zero would still be as much as the header is high. What is in view is drawn in any case. */
const NOTHING_AHEAD = -1000

const keyOf = ({key}: {key: string}) => key

/** Keeps the last row clear of the tab bar. */
const TAB_BAR_ROOM = 96
const SIDES = 8
