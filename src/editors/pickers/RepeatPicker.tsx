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
  /** Where a simple repetition begins. */
  date: Date
  firstDay: Date | null
  /** Where a series begins. */
  seriesDate: Date
  today: Date
  change: (change: RepeatChange) => void
  onClose: () => void
}

/** How a task or an event repeats: in the simple way as long as it does so already. */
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
