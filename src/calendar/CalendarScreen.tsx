import {useLocalSearchParams, useRouter} from 'expo-router'
import {type ComponentRef, useEffect, useLayoutEffect, useRef, useState} from 'react'
import {type LayoutRectangle, RefreshControl, ScrollView, StyleSheet, View} from 'react-native'
import {Screen} from '@/ui/kit/Screen'
import {usePullToRefreshProps} from '@/ui/kit/pullToRefreshProps'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {CalendarHeader} from './CalendarHeader'
import {CalendarSheets} from './CalendarSheets'
import {MobileDayTimeline, useTimelineScale} from './MobileDayTimeline'
import {getDayTimeline, layOutTimelineCards} from './dayTimeline'
import {type CalendarScreenModel, useCalendarScreen} from './useCalendarScreen'
import {MobileSelectedDateRow} from './views/MobileSelectedDateRow'
import {MobileWeekStrip} from './views/MobileWeekStrip'
import {MonthView} from './views/MonthView'

export function CalendarScreen() {
  const router = useRouter()
  const {openEventId} = useLocalSearchParams()
  const model = useCalendarScreen({
    openEventId,
    clear: () => router.setParams({openEventId: undefined}),
  })
  const {state, items} = model
  const {view, selectedDate, panel} = state
  return (
    <Screen scroll={false} showHeader={false} footerSpace={false}>
      <View style={styles.top}>
        <CalendarHeader model={model} />
        {view === 'day' && (
          <MobileSelectedDateRow
            selectedDate={selectedDate}
            isLoadingEvents={model.records.isLoadingFarDays}
            datePickerOpen={panel === 'datePicker'}
            onSelectDate={model.selectDate}
            onToday={model.goToToday}
            onDatePickerOpenChange={open =>
              open ? model.openPanel('datePicker') : model.closePanel('datePicker')
            }
          />
        )}
        {view === 'week' && (
          <MobileWeekStrip
            selectedDate={selectedDate}
            items={items}
            onSelectDate={model.selectDate}
          />
        )}
      </View>
      {model.records.isLoading ? <TabLoadingState /> : <Body model={model} />}
      <CalendarSheets model={model} />
    </Screen>
  )
}

/** The view itself, which scrolls below the fixed top. */
function Body({model}: {model: CalendarScreenModel}) {
  const {state, items, cards, refresh} = model
  const {view, selectedDate} = state
  const pullRefresh = usePullRefresh(refresh)
  const [isSelecting, setIsSelecting] = useState(false)
  const {scroll, onTimelineLayout} = useScrollToNow(model)
  return (
    <ScrollView
      ref={scroll}
      style={styles.body}
      contentContainerStyle={styles.content}
      scrollEnabled={!isSelecting}
      showsVerticalScrollIndicator={false}
      scrollEventThrottle={16}
      onScroll={pullRefresh.onPullScroll}
      onScrollBeginDrag={pullRefresh.onPullBegin}
      onScrollEndDrag={pullRefresh.onPullEnd}
      refreshControl={
        <RefreshControl
          refreshing={pullRefresh.refreshing}
          onRefresh={pullRefresh.onRefresh}
          {...usePullToRefreshProps()}
        />
      }
    >
      {view === 'month' ? (
        <MonthView
          {...cards}
          selectedDate={selectedDate}
          items={items}
          onSelectDate={model.selectDate}
          onCreate={model.openNewEvent}
        />
      ) : (
        <MobileDayTimeline
          {...cards}
          selectedDate={selectedDate}
          items={items}
          onCreate={model.openNewEvent}
          onTimelineLayout={onTimelineLayout}
          onSelectionActiveChange={setIsSelecting}
        />
      )}
    </ScrollView>
  )
}

/** How far below the top of the body the present stands. */
const NOW_BELOW_TOP = 180
const SCROLL_AFTER_MS = 120

/** Brings the present into view whenever today is opened, and on another day what comes first there. */
function useScrollToNow({state: {view, selectedDate}, items}: CalendarScreenModel) {
  const scroll = useRef<ComponentRef<typeof ScrollView>>(null)
  const hoursTop = useRef<number>(null)
  const scale = useTimelineScale()
  const scrollToHour = (top: number) =>
    scroll.current?.scrollTo({
      y: Math.max(0, (hoursTop.current ?? 0) + top * scale - NOW_BELOW_TOP),
    })
  const scrollToNow = useLatestCallback(() => {
    if (view === 'month') return
    const {nowTop} = getDayTimeline(items, selectedDate, new Date())
    if (nowTop !== null) scrollToHour(nowTop)
  })
  const showDay = useLatestCallback(() => {
    if (view === 'month') return
    const {above, timed, endHour, nowTop} = getDayTimeline(items, selectedDate, new Date())
    const [first] = layOutTimelineCards(timed, endHour)
    if (nowTop !== null) scrollToHour(nowTop)
    else if (above.length > 0) scroll.current?.scrollTo({y: 0})
    else if (first) scrollToHour(first.top)
  })
  // The hours of a day are scrolled far down, where a month has ended.
  useLayoutEffect(() => {
    if (view === 'month') scroll.current?.scrollTo({y: 0, animated: false})
  }, [view])
  const day = selectedDate.getTime()
  useEffect(() => {
    const timer = setTimeout(showDay, SCROLL_AFTER_MS)
    return () => clearTimeout(timer)
  }, [day, view, showDay])
  const onTimelineLayout = useLatestCallback(({y}: LayoutRectangle) => {
    const isFirst = hoursTop.current === null
    hoursTop.current = y
    // Later only the hours have grown, for an event in the evening, which must stay in sight.
    if (isFirst) requestAnimationFrame(scrollToNow)
  })
  return {scroll, onTimelineLayout}
}

const styles = StyleSheet.create({
  // Its search panel and pickers lie over the body.
  top: {zIndex: 1, paddingBottom: 8, gap: 4},
  body: {flex: 1},
  // Room for the tab bar.
  content: {paddingBottom: 96},
})
