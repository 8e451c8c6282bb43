import type {RecurringRule, SimpleRecurrence} from '@/data/types'
import {RecurringPickerContent} from './RecurringPicker'
import type {SimpleRangeChoice} from './repeatRules'
import {SimpleRepeatPicker} from './SimpleRepeatPicker'

type RepeatChange =
  | {type: 'rule' | 'simpleRule'; rule: RecurringRule | null}
  | ({type: 'simpleRange'} & SimpleRangeChoice)

interface RepeatPickerProps {
  form: {simpleRecurrence: SimpleRecurrence | null; recurring: RecurringRule | null}
  usesSimpleRecurrence: boolean
  /** Start of a simple recurrence. */
  date: Date
  firstDay: Date | null
  /** Start of a series. */
  seriesDate: Date
  today: Date
  change: (change: RepeatChange) => void
  onClose: () => void
}

/**
 * Selects the recurrence of a task or event. Only records that already have a simple recurrence use the simple picker.
 */
export const RepeatPicker = ({
  form,
  usesSimpleRecurrence,
  date,
  firstDay,
  seriesDate,
  today,
  change,
  onClose,
}: RepeatPickerProps) =>
  form.simpleRecurrence && usesSimpleRecurrence ? (
    <SimpleRepeatPicker
      value={form.simpleRecurrence}
      date={date}
      firstDay={firstDay}
      today={today}
      onChangeRange={range => change({type: 'simpleRange', ...range})}
      onChange={rule => change({type: 'simpleRule', rule})}
      onClose={onClose}
    />
  ) : (
    <RecurringPickerContent
      value={form.recurring}
      eventDate={seriesDate}
      onChange={rule => change({type: 'rule', rule})}
      onClose={onClose}
    />
  )
