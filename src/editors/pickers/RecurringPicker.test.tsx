import {fireEvent, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import type {RecurringRule} from '@/data/types'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {SIMPLE_RECURRENCE_MODES} from '../recurrenceUi'
import {RecurringPickerContent, type RecurringPickerContentProps} from './RecurringPicker'

const written = jest.fn()
const onClose = jest.fn()
const onRangeChange = jest.fn()

function Owner({
  rrule,
  ...props
}: {rrule?: string} & Partial<Omit<RecurringPickerContentProps, 'value'>>) {
  const [value, setValue] = useState<RecurringRule | null>(
    rrule ? {rrule, dtstart: '2026-03-11T10:00:00', timezone: 'UTC'} : null,
  )
  return (
    <ScreenFrame>
      <RecurringPickerContent
        value={value}
        eventDate={new Date(2026, 2, 11, 10)}
        onChange={rule => {
          written(rule?.rrule ?? null)
          setValue(rule)
        }}
        onClose={onClose}
        {...props}
      />
    </ScreenFrame>
  )
}

const press = (text: string) => fireEvent.press(screen.getByText(text))

beforeEach(() => jest.clearAllMocks())

test('without a rule no tab is selected, and pressing a tab sets its rule', async () => {
  await render(<Owner />)
  expect(screen.queryByRole('tab', {selected: true})).toBeNull()
  expect(screen.queryByText(/Repeats/)).toBeNull()
  await press('Day')
  expect(written.mock.calls).toEqual([['FREQ=DAILY;INTERVAL=1']])
  expect(screen.getByRole('tab', {selected: true})).toHaveTextContent('Day')
})

test('a weekly rule starts with the event’s weekday, lists days in order, and is removed with the last day', async () => {
  await render(<Owner rrule="FREQ=DAILY;INTERVAL=1" />)
  await press('Week')
  await press('Mo')
  await press('We')
  await press('Mo')
  await press('Tu')
  expect(written.mock.calls.flat()).toEqual([
    'FREQ=WEEKLY;BYDAY=WE',
    'FREQ=WEEKLY;BYDAY=MO,WE',
    'FREQ=WEEKLY;BYDAY=MO',
    null,
    'FREQ=WEEKLY;BYDAY=TU',
  ])
  expect(screen.getByRole('tab', {selected: true})).toHaveTextContent('Week')
})

test('the recurrence can be removed with one press', async () => {
  await render(<Owner rrule="FREQ=MONTHLY;BYMONTHDAY=11" />)
  expect(screen.getByText('Repeats monthly on day 11')).toBeTruthy()
  await press('Remove repeat')
  expect(written.mock.calls).toEqual([[null]])
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a simple recurrence reports its range together with the selected frequency', async () => {
  await render(
    <Owner
      availableModes={SIMPLE_RECURRENCE_MODES}
      simpleRange={{startDate: null, minimumDate: new Date(2026, 2, 10), onRangeChange}}
    />,
  )
  expect(screen.queryByText('Week')).toBeNull()
  await press('Month')
  expect(written).not.toHaveBeenCalled()
  await fireEvent.press(screen.getByLabelText('March 20'))
  expect(onRangeChange.mock.calls).toEqual([[new Date(2026, 2, 20), null, 'monthly']])
})
