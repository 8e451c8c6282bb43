import {useDeferredValue, useState} from 'react'
import {Platform, StyleSheet, View} from 'react-native'
import type {CalendarItem} from '@/data/calendar/items'
import {addMonths, isSameMonth, startOfDay, startOfMonth} from '@/i18n/dates'
import {useLatestCallback} from '@/ui/useLatestCallback'
import type {CardHandlers} from '../MobileDayTimeline'
import {MobileMonthGrid, Weekdays} from './MobileMonthGrid'
import {MobileSelectedDayAgenda} from './MobileSelectedDayAgenda'

interface MonthViewProps extends CardHandlers {
  selectedDate: Date
  /** Items of all days. */
  items: readonly CalendarItem[]
  onSelectDate: (day: Date) => void
  onCreate: (date: Date) => void
}

export function MonthView({
  selectedDate,
  items,
  onSelectDate,
  onCreate,
  ...handlers
}: MonthViewProps) {
  const [isAgendaOpen, setIsAgendaOpen] = useState(false)
  const [width, setWidth] = useState(0)
  const selectDay = useLatestCallback((day: Date) => {
    onSelectDate(startOfDay(day))
    setIsAgendaOpen(true)
  })
  return (
    <View style={styles.view}>
      <View onLayout={({nativeEvent}) => setWidth(nativeEvent.layout.width)}>
        <Weekdays />
        <View>
          {usePrerenderedMonths(selectedDate).map(month => {
            const isShown = isSameMonth(month, selectedDate)
            return (
              <View
                key={month.getTime()}
                aria-hidden={!isShown}
                style={!isShown && [styles.hiddenMonth, hidden]}
              >
                <MobileMonthGrid
                  selectedDate={isShown ? selectedDate : month}
                  items={items}
                  width={width}
                  onSelectDate={selectDay}
                />
              </View>
            )
          })}
        </View>
      </View>
      <MobileSelectedDayAgenda
        {...handlers}
        selectedDate={selectedDate}
        items={items}
        isOpen={isAgendaOpen}
        onToggleOpen={() => setIsAgendaOpen(!isAgendaOpen)}
        onCreate={() => onCreate(selectedDate)}
      />
    </View>
  )
}

/**
 * Returns the first day of the visible month and of the ones before and after it. These are
 * rendered in advance while the app is idle, so that the arrow buttons only have to show them.
 */
function usePrerenderedMonths(selectedDate: Date): Date[] {
  const shown = startOfMonth(selectedDate)
  const drawn = new Date(useDeferredValue(shown.getTime(), Number.NaN))
  const prerenderedMonths = Number.isNaN(drawn.getTime())
    ? []
    : [addMonths(drawn, -1), drawn, addMonths(drawn, 1)]
  return prerenderedMonths.some(month => isSameMonth(month, shown)) ? prerenderedMonths : [shown]
}

const styles = StyleSheet.create({
  view: {gap: 12, paddingBottom: 54},
  // Hidden months keep their layout, because computing it takes the longest.
  hiddenMonth: {position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none'},
})

/**
 * In browsers, hidden days must not be focusable with the keyboard. React Native doesn't support
 * `visibility`.
 */
const hidden = Platform.select<object>({web: {visibility: 'hidden'}, default: {opacity: 0}})
