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
  /** Scrolls with the rows. */
  header?: ReactElement
  /** Shown below the header when there are no rows. */
  placeholder?: ReactElement
  /** Enables pull-to-refresh. */
  pullRefresh?: ReturnType<typeof usePullRefresh>
}

interface TabScreenListProps<Row extends {key: string}> extends TabScreenListFrame {
  rows: readonly Row[]
  renderRow: (row: Row) => ReactElement
  /** Returns the row's type. The list reuses views only for rows of the same type. */
  typeOf: (row: Row) => string
  /** Extra space at the end, for a floating button. */
  roomBelow?: number
  /** Maximum width of the rows, which are centered on a wide screen. */
  maxWidth?: number
  /** Rendered below the last row. */
  footer?: ReactElement
  /** Calls `onReach` when at most `distance` pixels are left below the visible area, to load older rows. */
  nearEnd?: {distance: number; onReach: () => void}
  testID?: string
}

/** A whole tab as one virtualized list. */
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
  const [shouldRenderAhead, setShouldRenderAhead] = useState(false)
  // Stable, because a scroll view whose handlers change during a drag loses its position.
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
      overrideProps={initialBatchProps}
      // Rows outside the visible area are rendered after the visible ones are interactive.
      drawDistance={shouldRenderAhead ? RENDER_AHEAD : NO_RENDER_AHEAD}
      onLoad={() => void whenIdle().then(() => setShouldRenderAhead(true))}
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
      // New records at the top stay visible, so the list must not keep its scroll position.
      maintainVisibleContentPosition={noPositionCorrection}
      onScrollBeginDrag={pullRefresh?.onPullBegin}
      onScrollEndDrag={pullRefresh?.onPullEnd}
      onScroll={onScroll}
      // Always rendered, because adding a refresh control later remounts the list with its header,
      // including the search text.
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

const noPositionCorrection = {disabled: true}

/** FlashList would render two rows first and measure again after every two. */
const initialBatchProps = {initialDrawBatchSize: 20}

/** Height of the area above and below the visible one in which rows are rendered, in pixels. */
const RENDER_AHEAD = 250
/**
 * Negative, because at zero FlashList still renders an extra area as high as the header. Visible rows are
 * always rendered.
 */
const NO_RENDER_AHEAD = -1000

const keyOf = ({key}: {key: string}) => key

/** Space at the end, so that the tab bar doesn't cover the last row. */
const TAB_BAR_ROOM = 96
const SIDES = 8
