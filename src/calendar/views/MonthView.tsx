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
  /** Of any days. */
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
          {useReadyMonths(selectedDate).map(month => {
            const isShown = isSameMonth(month, selectedDate)
            return (
              <View
                key={month.getTime()}
                aria-hidden={!isShown}
                style={!isShown && [styles.waiting, hidden]}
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
 * The month in view and those on both sides of it, each by its first day, which the arrows select. They
 * are drawn ahead while nothing else is to do, so that a press on an arrow only has to show one.
 */
function useReadyMonths(selectedDate: Date): Date[] {
  const shown = startOfMonth(selectedDate)
  const drawn = new Date(useDeferredValue(shown.getTime(), Number.NaN))
  const around = Number.isNaN(drawn.getTime())
    ? []
    : [addMonths(drawn, -1), drawn, addMonths(drawn, 1)]
  return around.some(month => isSameMonth(month, shown)) ? around : [shown]
}

const styles = StyleSheet.create({
  view: {gap: 12, paddingBottom: 54},
  // Keeps its layout, which would take longer than all the rest.
  waiting: {position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none'},
})

/** A browser's keyboard passes over what isn't visible; the phone has no such style. */
const hidden = Platform.select<object>({web: {visibility: 'hidden'}, default: {opacity: 0}})
