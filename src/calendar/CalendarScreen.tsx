import {useLocalSearchParams, useRouter} from 'expo-router'
import {useState} from 'react'
import {RefreshControl, ScrollView, StyleSheet, View} from 'react-native'
import {Screen} from '@/ui/kit/Screen'
import {usePullToRefreshProps} from '@/ui/kit/pullToRefreshProps'
import {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {CalendarHeader} from './CalendarHeader'
import {CalendarSheets} from './CalendarSheets'
import {MobileDayTimeline} from './MobileDayTimeline'
import {type CalendarScreenModel, useCalendarScreen} from './useCalendarScreen'
import {useScrollToNow} from './useScrollToNow'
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

/** The scrollable day, week or month view below the fixed header. */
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

const styles = StyleSheet.create({
  // The header's search panel and pickers cover the body.
  top: {zIndex: 1, paddingBottom: 8, gap: 4},
  body: {flex: 1},
  // Space for the tab bar.
  content: {paddingBottom: 96},
})
