import {useState} from 'react'
import {StyleSheet} from 'react-native'
import {GestureHandlerRootView} from 'react-native-gesture-handler'
import {getMinuteOfDay} from '@/i18n/clockTimes'
import {startOfDay} from '@/i18n/dates'
import {pickerCard} from '@/ui/pickerCard'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {moveDateToLocalCalendarDay} from '../recurrenceUi'
import {DayPickerContent} from './DayPickerContent'
import {RangePickerContent} from './RangePickerContent'

export interface DatePickerPopoverProps {
  selectedDate?: Date | null
  /** If undefined, `selectedDate` has a time unless it is midnight. */
  selectedHasTime?: boolean
  /** Lets the user select a time as well. The selection is then reported by the "Done" button. */
  showTime?: boolean
  selectionMode?: 'single' | 'range'
  startDate?: Date | null
  endDate?: Date | null
  /** Earlier days are disabled. */
  minimumDate?: Date | null
  onRangeChange?: (startDate: Date | null, endDate: Date | null) => void
  /** Renders without the card's frame. */
  embedded?: boolean
  /** Tapping the selected day reports it again. By default, this closes the picker. */
  allowSameDateSelection?: boolean
  onSelectDate?: (date: Date, hasTime: boolean) => void
  onClose?: () => void
}

const ignore = () => {}

/** The app's date picker. The parent stores the selection and closes the picker. */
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
    // On phones, gestures need their own root view inside a native modal window.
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
          hasTime={selectedHasTime ?? getMinuteOfDay(date) > 0}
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
