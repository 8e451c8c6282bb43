import {simpleRecurrenceUntilToDate} from '@/data/recurrence/rules'
import type {RecurringRule, SimpleRecurrence} from '@/data/types'
import {toLocalDateTimeSeconds} from '@/i18n/dates'
import {SIMPLE_RECURRENCE_MODES} from '../recurrenceUi'
import {RecurringPickerContent} from './RecurringPicker'
import type {SimpleRangeChoice} from './repeatRules'

interface SimpleRepeatPickerProps {
  value: SimpleRecurrence
  /** Date and time of the task or event. */
  date: Date
  /** The date on which the recurrence starts; null if the record has none. */
  firstDay: Date | null
  today: Date
  onChange: (rule: RecurringRule | null) => void
  onChangeRange: (range: SimpleRangeChoice) => void
  onClose: () => void
}

/** Selects a simple recurrence with a first and a last day. */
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
