import type {RecurringRule} from '@/data/types'
import type {RecurrenceMode, SimpleRecurrenceMode} from '../recurrenceUi'

export interface SimpleRecurrenceRange {
  startDate?: Date | null
  endDate?: Date | null
  minimumDate?: Date
  onRangeChange: (startDate: Date | null, endDate: Date | null, mode: SimpleRecurrenceMode) => void
}

export interface RecurringPickerContentProps {
  value: RecurringRule | null
  /** The item's date and time, which every rule starts from. */
  eventDate: Date
  /** All four when left out. */
  availableModes?: readonly RecurrenceMode[]
  /** Makes it the picker of a simple repeat, with a first and a last day. */
  simpleRange?: SimpleRecurrenceRange
  onChange: (rule: RecurringRule | null) => void
  onClose: () => void
}

export const RecurringPickerContent = (_props: RecurringPickerContentProps) => null
