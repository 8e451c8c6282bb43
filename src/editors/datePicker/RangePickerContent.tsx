import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {View} from 'react-native'
import {GestureDetector, GestureStateManager, usePanGesture} from 'react-native-gesture-handler'
import {addDays, isSameDay, startOfMonth} from '@/i18n/dates'
import type {DateRangeSelection, RangeEndpoint} from '../types'
import {CalendarDayGrid} from './CalendarDayGrid'
import {
  type CalendarGridLayout,
  clampDay,
  getClosestCalendarDayFromPoint,
  getDraggedDateRangeSelection,
  getNextDateRangeSelection,
  isDatePickerDateDisabled,
  isSameRange,
  normalizeDateRangeSelection,
} from './dateRange'
import {MonthHeader} from './MonthHeader'
import {getMonthGrid} from './pickerDays'
import {beginRangeDrag, moveRangeDrag, type RangeDrag} from './rangeDrag'

interface RangePickerContentProps {
  /** Determines the visible month while the range is empty. */
  date: Date
  startDate: Date | null
  endDate: Date | null
  today: Date
  minimumDay: Date | null
  onRangeChange: (startDate: Date | null, endDate: Date | null) => void
}

/** Some platforms send a press event after a drag. Presses within this time are ignored. */
const TAP_GUARD_MS = 250

/**
 * Selects a range of days by tapping, by drawing it, or by dragging its ends. Screen readers and keyboards can move the
 * ends as well.
 */
export function RangePickerContent({
  date,
  startDate,
  endDate,
  today,
  minimumDay,
  onRangeChange,
}: RangePickerContentProps) {
  const range = normalizeDateRangeSelection(startDate, endDate, minimumDay)
  const report = (next: DateRangeSelection) => onRangeChange(next.startDate, next.endDate)

  // Report the corrected range to the parent immediately.
  const reportCorrectedRange = useEffectEvent(() => {
    if (!isSameRange(range, {startDate, endDate})) report(range)
  })
  const [startTime, endTime] = [startDate?.getTime(), endDate?.getTime()]
  const minimumTime = minimumDay?.getTime()
  useEffect(() => reportCorrectedRange(), [startTime, endTime, minimumTime])

  const firstDay = range.startDate ?? range.endDate
  const [month, setMonth] = useState(startOfMonth(firstDay ?? date))
  const [followedDay, followDay] = useState(firstDay)
  if (firstDay && !(followedDay && isSameDay(firstDay, followedDay))) {
    followDay(firstDay)
    setMonth(startOfMonth(firstDay))
  }

  const days = getMonthGrid(month)
  const [focus, setFocus] = useState<{day: Date} | null>(null)
  const {gesture, preview, wasDragged, onGridSize} = useRangeDrag({days, minimumDay, range, report})

  const press = (day: Date) => {
    if (wasDragged() || isDatePickerDateDisabled(day, minimumDay)) return
    setFocus({day})
    report(getNextDateRangeSelection(range.startDate, range.endDate, day))
  }
  const adjust = (endpoint: RangeEndpoint, step: 1 | -1) => {
    if (!range.startDate) return
    const base = endpoint === 'start' ? range.startDate : (range.endDate ?? range.startDate)
    const day = clampDay(addDays(base, step), minimumDay)
    const next = getDraggedDateRangeSelection(range.startDate, range.endDate, endpoint, day)
    if (isSameRange(next, range)) return
    setFocus({day})
    report(next)
  }

  return (
    <View>
      <MonthHeader
        month={month}
        minimumDay={minimumDay}
        onChangeMonth={next => {
          setFocus(null)
          setMonth(next)
        }}
      />
      <GestureDetector gesture={gesture}>
        <View
          testID="range-grid"
          collapsable={false}
          onLayout={({nativeEvent}) => onGridSize(nativeEvent.layout)}
        >
          <CalendarDayGrid
            days={days}
            month={month}
            today={today}
            minimumDay={minimumDay}
            range={preview ?? range}
            settledRange={range}
            onPressDay={press}
            onAdjust={adjust}
            focus={focus}
          />
        </View>
      </GestureDetector>
    </View>
  )
}

interface RangeDragOptions {
  days: readonly Date[]
  minimumDay: Date | null
  range: DateRangeSelection
  report: (range: DateRangeSelection) => void
}

/**
 * Handles drags on the day grid. The gesture is attached to the grid, because a cell could rerender and lose the touch.
 * Points are relative to the grid, because some phones report window coordinates differently for touches and
 * measurements.
 */
function useRangeDrag({days, minimumDay, range, report}: RangeDragOptions) {
  const layout = useRef<CalendarGridLayout>(null)
  const drag = useRef<RangeDrag>(null)
  const draggedUntil = useRef(0)
  const [preview, setPreview] = useState<DateRangeSelection | null>(null)
  const isEmpty = !range.startDate && !range.endDate

  const follow = (next: RangeDrag | null) => {
    if (next === drag.current) return
    drag.current = next
    setPreview(next?.preview ?? null)
  }
  const dayAt = ({x, y}: {x: number; y: number}) =>
    getClosestCalendarDayFromPoint(days, layout.current, x, y)
  const clampedDayAt = (point: {x: number; y: number}) => {
    const day = dayAt(point)
    return day && clampDay(day, minimumDay)
  }

  const gesture = usePanGesture({
    testID: 'range-days',
    disableReanimated: true,
    maxPointers: 1,
    // A shorter movement on an end counts as a tap.
    minDistance: isEmpty ? 2 : 3,
    onBegin: event => {
      const day = isEmpty ? clampedDayAt(event) : dayAt(event)
      const begun = day && beginRangeDrag(range, day)
      follow(begun)
      // There is nothing to drag here, so let the parent scroll or close.
      if (!begun) GestureStateManager.fail(event.handlerTag)
    },
    onUpdate: event => {
      const day = clampedDayAt(event)
      if (day && drag.current) follow(moveRangeDrag(drag.current, day))
    },
    onDeactivate: ({canceled}) => {
      draggedUntil.current = Date.now() + TAP_GUARD_MS
      const done = drag.current
      if (!done || canceled) return
      if (done.endpoint === 'new' || !isSameRange(done.preview, done.original)) report(done.preview)
    },
    onFinalize: () => follow(null),
  })

  return {
    gesture,
    preview,
    wasDragged: () => Date.now() < draggedUntil.current,
    onGridSize: ({width, height}: {width: number; height: number}) => {
      if (width > 0 && height > 0) layout.current = {windowX: 0, windowY: 0, width, height}
    },
  }
}
