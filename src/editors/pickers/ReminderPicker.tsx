import type {Reminder} from '../types'

export interface ReminderPickerContentProps {
  value: readonly Reminder[]
  /** What "before" counts back from. */
  date?: Date | null
  dateHasTime: boolean
  /** The item repeats, so that its reminders only hold distances. */
  relativeOnly?: boolean
  onChange: (reminders: Reminder[]) => void
  onClose: () => void
}

export const ReminderPickerContent = (_props: ReminderPickerContentProps) => null
