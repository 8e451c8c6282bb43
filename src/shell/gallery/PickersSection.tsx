/*
 * Opens the date and recurrence pickers in their different modes and prints what they return. All
 * of them write to the state of one component, so they affect each other: the chosen day is also
 * the event date of both repeat pickers, and the range is shared by the range picker and the
 * simple repeat. The two lines of text at the end show the raw result.
 */
import {useState} from 'react'
import {StyleSheet, View} from 'react-native'
import {startOfDay} from '@/i18n/dates'
import type {RecurringRule} from '@/data/types'
import {DatePickerPopover} from '@/editors/datePicker/DatePickerPopover'
import {RecurringPickerContent} from '@/editors/pickers/RecurringPicker'
import {SIMPLE_RECURRENCE_MODES} from '@/editors/recurrenceUi'
import type {DateRangeSelection} from '@/editors/types'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {PickerButton} from './PickerButton'

/** Each picker beside its button, as the editors open it. */
export function PickersSection() {
  const {muted} = useColors()
  // The initialiser runs once, so the starting moment stays put until a day is picked.
  const [date, setDate] = useState(() => new Date())
  // Only the picker with a time sets this; the plain day picker changes the date and leaves the
  // flag as it was.
  const [hasTime, setHasTime] = useState(true)
  // Both ends start out null. In the text below they join as empty strings, so the line then shows
  // the date followed by two bare separators.
  const [range, setRange] = useState<DateRangeSelection>({startDate: null, endDate: null})
  // Edited by both repeat pickers, so a rule made in the full one is the starting value of the
  // simple one. Null is shown as 'No repeat'.
  const [rule, setRule] = useState<RecurringRule | null>(null)
  // Replaces both ends at once, so a null passed for either end clears it.
  const onRangeChange = (startDate: Date | null, endDate: Date | null) =>
    setRange({startDate, endDate})
  return (
    <View style={styles.section}>
      <PickerButton label="Day">
        {close => (
          <DatePickerPopover
            selectedDate={date}
            onClose={close}
            onSelectDate={day => {
              // Picking a day is the whole choice here, so the picker closes at once. The range
              // picker stays open until it asks to close, as it takes two ends.
              setDate(day)
              close()
            }}
          />
        )}
      </PickerButton>
      <PickerButton label="Day and time, from today on">
        {close => (
          <DatePickerPopover
            showTime
            selectedDate={date}
            selectedHasTime={hasTime}
            minimumDate={new Date()}
            onClose={close}
            onSelectDate={(day, timed) => {
              // The date and its timed flag are stored together, so that the next opening shows
              // the same choice.
              setDate(day)
              setHasTime(timed)
              close()
            }}
          />
        )}
      </PickerButton>
      <PickerButton label="Range of days">
        {close => (
          <DatePickerPopover
            selectionMode="range"
            {...range}
            onRangeChange={onRangeChange}
            onClose={close}
          />
        )}
      </PickerButton>
      <PickerButton label="Repeat">
        {close => (
          <RecurringPickerContent
            value={rule}
            eventDate={date}
            onChange={setRule}
            onClose={close}
          />
        )}
      </PickerButton>
      <PickerButton label="Simple repeat">
        {close => (
          <RecurringPickerContent
            value={rule}
            eventDate={date}
            availableModes={SIMPLE_RECURRENCE_MODES}
            simpleRange={{...range, minimumDate: startOfDay(new Date()), onRangeChange}}
            onChange={setRule}
            onClose={close}
          />
        )}
      </PickerButton>
      <Text style={{color: muted}}>
        {[date, range.startDate, range.endDate].map(day => day?.toLocaleString('en')).join(' · ')}
      </Text>
      <Text style={{color: muted}}>{rule?.rrule ?? 'No repeat'}</Text>
    </View>
  )
}

const styles = StyleSheet.create({section: {gap: 8}})
