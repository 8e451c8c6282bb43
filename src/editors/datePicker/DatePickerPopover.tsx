export interface DatePickerPopoverProps {
  selectedDate?: Date
  /** Left out, a clock time other than midnight counts as a chosen time. */
  selectedHasTime?: boolean
  /** Offers a time of day; the choice is then reported by Done. */
  showTime?: boolean
  selectionMode?: 'single' | 'range'
  startDate?: Date | null
  endDate?: Date | null
  /** Days before it can't be chosen. */
  minimumDate?: Date
  onRangeChange?: (startDate: Date | null, endDate: Date | null) => void
  /** Leaves out the card's frame. */
  embedded?: boolean
  /** Reports a tap on the chosen day again, where it would otherwise ask to close. */
  allowSameDateSelection?: boolean
  onSelectDate?: (date: Date, hasTime: boolean) => void
  onClose?: () => void
}

export const DatePickerPopover = (_props: DatePickerPopoverProps) => null
