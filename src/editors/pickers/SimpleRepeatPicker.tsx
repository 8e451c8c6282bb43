import {simpleRecurrenceUntilToDate} from '@/data/recurrence/rules'
import type {RecurringRule, SimpleRecurrence} from '@/data/types'
import {toLocalDateTimeSeconds} from '@/i18n/dates'
import {SIMPLE_RECURRENCE_MODES} from '../recurrenceUi'
import {RecurringPickerContent} from './RecurringPicker'
import type {SimpleRangeChoice} from './repeatRules'

interface SimpleRepeatPickerProps {
  value: SimpleRecurrence
  /** The item's date and time. */
  date: Date
  /** Null when the item has none. */
  firstDay: Date | null
  today: Date
  onChange: (rule: RecurringRule | null) => void
  onChangeRange: (range: SimpleRangeChoice) => void
  onClose: () => void
}

/** The repeat of an item that repeats by itself, with a first and a last day. */
export const SimpleRepeatPicker = ({
  value: {frequency, timezone, until},
  date,
  firstDay,
  today,
  onChange,
  onChangeRange,
  onClose,
}: SimpleRepeatPickerProps) => (
  <RecurringPickerContent
    value={{
      rrule: `FREQ=${frequency.toUpperCase()};INTERVAL=1`,
      dtstart: toLocalDateTimeSeconds(date),
      timezone,
    }}
    eventDate={date}
    availableModes={SIMPLE_RECURRENCE_MODES}
    simpleRange={{
      startDate: firstDay,
      endDate: simpleRecurrenceUntilToDate(until, timezone),
      minimumDate: today,
      onRangeChange: (startDate, endDate, mode) => onChangeRange({startDate, endDate, mode}),
    }}
    onChange={onChange}
    onClose={onClose}
  />
)
