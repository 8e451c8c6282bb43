import {useState} from 'react'
import {StyleSheet} from 'react-native'
import {GestureHandlerRootView} from 'react-native-gesture-handler'
import {minuteOfDay} from '@/i18n/clockTimes'
import {startOfDay} from '@/i18n/dates'
import {pickerCard} from '@/ui/pickerCard'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {moveDateToLocalCalendarDay} from '../recurrenceUi'
import {DayPickerContent} from './DayPickerContent'
import {RangePickerContent} from './RangePickerContent'

export interface DatePickerPopoverProps {
  selectedDate?: Date | null
  /** Left out, a clock time other than midnight counts as a chosen time. */
  selectedHasTime?: boolean
  /** Offers a time of day; the choice is then reported by Done. */
  showTime?: boolean
  selectionMode?: 'single' | 'range'
  startDate?: Date | null
  endDate?: Date | null
  /** Days before it can't be chosen. */
  minimumDate?: Date | null
  onRangeChange?: (startDate: Date | null, endDate: Date | null) => void
  /** Leaves out the card's frame. */
  embedded?: boolean
  /** Reports a tap on the chosen day again, where it would otherwise ask to close. */
  allowSameDateSelection?: boolean
  onSelectDate?: (date: Date, hasTime: boolean) => void
  onClose?: () => void
}

const ignore = () => {}

/** The app's one date picker. It stores nothing: its owner takes the choice and closes it. */
export function DatePickerPopover({
  selectedDate,
  selectedHasTime,
  showTime = false,
  selectionMode = 'single',
  startDate = null,
  endDate = null,
  minimumDate,
  onRangeChange = ignore,
  embedded = false,
  allowSameDateSelection = false,
  onSelectDate = ignore,
  onClose,
}: DatePickerPopoverProps) {
  const card = useThemedStyles(pickerCard)
  const [today] = useState(() => startOfDay(new Date()))
  const minimumDay = minimumDate ? startOfDay(minimumDate) : null
  const date = selectedDate ?? startDate ?? endDate ?? today
  return (
    // Gestures need a root of their own inside a native window.
    <GestureHandlerRootView style={embedded ? styles.embedded : card}>
      {selectionMode === 'range' ? (
        <RangePickerContent
          date={date}
          startDate={startDate}
          endDate={endDate}
          today={today}
          minimumDay={minimumDay}
          onRangeChange={onRangeChange}
        />
      ) : (
        <DayPickerContent
          date={
            minimumDay && date < minimumDay ? moveDateToLocalCalendarDay(date, minimumDay) : date
          }
          hasTime={selectedHasTime ?? minuteOfDay(date) > 0}
          showTime={showTime}
          today={today}
          minimumDay={minimumDay}
          allowSameDateSelection={allowSameDateSelection}
          onSelectDate={onSelectDate}
          onClose={onClose}
        />
      )}
    </GestureHandlerRootView>
  )
}

const styles = StyleSheet.create({embedded: {width: '100%'}})
