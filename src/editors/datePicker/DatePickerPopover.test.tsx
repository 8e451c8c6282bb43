/*
 * Tests the date picker through its labels, first for a single day and then for a range. The clock
 * stands at 11 March 2026, 10:20, which decides what “Today”, “Tomorrow” and “Weekend” mean. The
 * single-day tests check what reaches the shared callback mocks, while the range tests wrap the
 * picker in a parent that stores each reported range and passes it back. Drags are simulated by
 * coordinates, so the grid needs its layout event before a finger can land on a day.
 */
import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import {createGestureController} from 'react-native-gesture-handler/jest-utils'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import type {DateRangeSelection} from '../types'
import {DatePickerPopover, type DatePickerPopoverProps} from './DatePickerPopover'

/**
 * Months count from 0, so 2 is March. Without an hour, the result is midnight in local time.
 */
const day = (date: number, hour = 0, minute = 0) => new Date(2026, 2, date, hour, minute)

const onSelectDate = jest.fn()
const onClose = jest.fn()
const onRangeChange = jest.fn()

// Stub of the native function that ends a gesture.
const failGesture = jest.fn()
// Set before any test renders, because a gesture that gives up calls this global.
Object.assign(globalThis, {_setGestureStateAsync: failGesture})

const press = (label: string) => fireEvent.press(screen.getByLabelText(label))
const pressText = (text: string) => fireEvent.press(screen.getByText(text))

beforeEach(() => {
  // A Wednesday. Gesture callbacks run in microtasks, so these aren't faked.
  jest.useFakeTimers({now: day(11, 10, 20), doNotFake: ['queueMicrotask']})
  // The mocks are shared by all tests, so calls left from an earlier one would break the exact
  // call lists below.
  jest.clearAllMocks()
})
afterEach(() => jest.useRealTimers())

describe('a single day', () => {
  const picker = (props: DatePickerPopoverProps) => (
    <ScreenFrame>
      <DatePickerPopover onSelectDate={onSelectDate} onClose={onClose} {...props} />
    </ScreenFrame>
  )
  const show = (props: DatePickerPopoverProps) => render(picker(props))

  test('a tap selects a day, and a tap on the selected day closes the picker', async () => {
    await show({selectedDate: day(12, 9)})
    await press('March 20')
    // The 9:00 of the old date is dropped: a picker without `showTime` reports midnight and false
    // for “has a time”.
    expect(onSelectDate.mock.calls).toEqual([[day(20), false]])
    // Tomorrow is the 12th, which is still the selected day because the parent didn't take over
    // the 20th. The press therefore closes the picker and reports nothing more.
    await pressText('Tomorrow')
    expect(onClose).toHaveBeenCalledTimes(1)
    expect(onSelectDate).toHaveBeenCalledTimes(1)
  })

  test('with allowSameDateSelection, the selected day can be selected again', async () => {
    await show({selectedDate: day(12), allowSameDateSelection: true})
    await press('March 12')
    expect(onSelectDate).toHaveBeenCalledWith(day(12), false)
    expect(onClose).not.toHaveBeenCalled()
  })

  test('a date before the minimum opens on the minimum, and earlier days are disabled', async () => {
    await show({selectedDate: day(2), minimumDate: day(12, 18), showTime: true})
    // The 5th and today, the 11th, both lie before the 12th, and so does the whole previous month.
    // None of these presses may move the selection.
    await press('March 5')
    await pressText('Today')
    await press('Previous month')
    await press('Save the selected date and time')
    // Only the day is taken from the minimum. Its 18:00 isn't adopted, because the selected date
    // had no time.
    expect(onSelectDate).toHaveBeenCalledWith(day(12), false)
  })

  test('a date that is moved to the minimum keeps its time', async () => {
    await show({selectedDate: day(2, 18), minimumDate: day(12), showTime: true})
    await press('Save the selected date and time')
    expect(onSelectDate).toHaveBeenCalledWith(day(12, 18), true)
  })

  test('“Done” reports day and time together', async () => {
    await show({selectedDate: day(12), showTime: true})
    await press('Add time')
    // Adding a time at 10:20 starts at 10:30, and one increment moves the minutes by five to
    // 10:35. The day chosen afterwards must not reset that.
    await fireEvent(screen.getByLabelText('Minutes: 30'), 'accessibilityAction', {
      nativeEvent: {actionName: 'increment'},
    })
    await press('March 20')
    await press('Save the selected date and time')
    expect(onSelectDate.mock.calls).toEqual([[day(20, 10, 35), true]])
  })

  test('a quick option such as “tomorrow” removes the time', async () => {
    await show({selectedDate: day(20, 9, 5), showTime: true})
    expect(screen.getByText('09:05')).toBeTruthy()
    await pressText('Weekend')
    await press('Save the selected date and time')
    // Seen from Wednesday the 11th, the weekend starts on Saturday the 14th.
    expect(onSelectDate).toHaveBeenCalledWith(day(14), false)
  })

  test('only a different date from the parent resets the selection', async () => {
    const {rerender} = await show({selectedDate: day(12, 9), showTime: true})
    await press('March 20')
    // An equal date in a new `Date` object must not count as a change, or each render of the
    // parent would undo the user's choice.
    await rerender(picker({selectedDate: day(12, 9), showTime: true}))
    expect(screen.getByLabelText('March 20')).toBeSelected()
    await rerender(picker({selectedDate: day(25, 9), showTime: true}))
    expect(screen.getByLabelText('March 25')).toBeSelected()
  })

  test('dragging the wheel changes the time by at most three rows at a time', async () => {
    await show({selectedDate: day(12, 9, 30), showTime: true})
    await press('Change time, 09:30 selected')
    // Translations are totals since the start of the drag, so the second update adds 170 to the
    // first 40. Dragging down lowers the hour: 9 goes to 8, then by three to 5.
    const finger = createGestureController('time-wheel-hours')
    await act(async () => {
      finger.begin()
      finger.activate({translationY: 0})
      finger.update({translationY: 40})
      finger.update({translationY: 210})
      finger.end()
    })
    // The first drag moves one row. The second one moves five, which are limited to three.
    expect(screen.getByLabelText('Hours: 05')).toBeTruthy()
  })
})

describe('a range', () => {
  /** Stores the range like the editors do. */
  function Owner({start, end, minimum}: {start?: Date; end?: Date; minimum?: Date}) {
    const [range, setRange] = useState<DateRangeSelection>({
      startDate: start ?? null,
      endDate: end ?? null,
    })
    return (
      <ScreenFrame>
        <DatePickerPopover
          selectionMode="range"
          selectedDate={day(11)}
          {...range}
          minimumDate={minimum}
          onRangeChange={(startDate, endDate) => {
            // Day numbers keep the expected calls short, and null stays visible as an end that
            // isn't set.
            onRangeChange(startDate?.getDate() ?? null, endDate?.getDate() ?? null)
            setRange({startDate, endDate})
          }}
        />
      </ScreenFrame>
    )
  }

  /** Six rows of March; the cells are 40 by 48 points, 4 apart. The 1st is a Sunday. */
  const gridOf = async () => {
    const cells = screen.getByTestId('range-grid')
    await fireEvent(cells, 'layout', {nativeEvent: {layout: {x: 0, y: 0, width: 308, height: 308}}})
  }
  // Gives the centre of a day's cell, with Monday as the first column. For the 10th, 15 is column
  // 1 of row 2, so x is 22 + 44 = 66 and y is 24 + 104 = 128.
  const at = (date: number) => ({
    x: 22 + 44 * ((date + 5) % 7),
    y: 24 + 52 * Math.floor((date + 5) / 7),
  })
  // Each step has its own `act`, so the picker has rendered the previous position before the
  // finger moves on.
  const drag = async (from: number, to: readonly number[], lift: 'end' | 'cancel' = 'end') => {
    const finger = createGestureController('range-days')
    await act(async () => finger.begin(at(from)))
    await act(async () => finger.activate(at(from)))
    for (const date of to) await act(async () => finger.update(at(date)))
    await act(async () => finger[lift]())
  }
  const later = () => act(async () => jest.advanceTimersByTime(300))

  test('a reversed range and one before the minimum are corrected and reported', async () => {
    await render(<Owner start={day(20)} end={day(5)} minimum={day(8)} />)
    // Swapping the ends gives 5 to 20, and the minimum then raises the start to 8.
    expect(onRangeChange.mock.calls).toEqual([[8, 20]])
  })

  test('a start with a time of day isn’t reported as corrected', async () => {
    await render(<Owner start={day(12, 14, 30)} />)
    expect(onRangeChange).not.toHaveBeenCalled()
    expect(screen.getByLabelText('Range start: 12')).toBeTruthy()
  })

  test('two taps select a range, and the third starts a new one', async () => {
    await render(<Owner />)
    await press('March 12')
    await press('March 15')
    await press('March 20')
    expect(onRangeChange.mock.calls).toEqual([
      [12, null],
      [12, 15],
      [20, null],
    ])
  })

  test('a range drawn in one drag is previewed, reported once, and its end isn’t a tap', async () => {
    await render(<Owner />)
    await gridOf()
    const finger = createGestureController('range-days')
    await act(async () => finger.begin(at(10)))
    await act(async () => finger.activate(at(10)))
    await act(async () => finger.update(at(14)))
    expect(screen.getByLabelText('Range end: 14')).toBeTruthy()
    expect(onRangeChange).not.toHaveBeenCalled()
    await act(async () => finger.end())
    // Pressed right after the finger lifts, this must be ignored. The same press counts once 300
    // ms have passed, and then starts a new range.
    await press('March 18')
    expect(onRangeChange.mock.calls).toEqual([[10, 14]])
    await later()
    await press('March 18')
    expect(onRangeChange).toHaveBeenLastCalledWith(18, null)
  })

  test.each<[string, number, number[], [number, number][]]>([
    ['the start past the end', 10, [12, 20], [[15, 20]]],
    ['the end before the minimum', 15, [5], [[8, 10]]],
    ['there and back again', 10, [20, 10], []],
  ])('dragged: %s', async (_situation, from, to, expected) => {
    // The end that isn't dragged stays put. Moving the 10th to the 20th passes the 15th, which
    // becomes the start; moving the 15th to the 5th leaves the 10th as the end, and the minimum
    // limits the start to 8.
    await render(<Owner start={day(10)} end={day(15)} minimum={day(8)} />)
    await gridOf()
    await drag(from, to)
    expect(onRangeChange.mock.calls).toEqual(expected)
  })

  test('a drag that starts on another day scrolls the parent', async () => {
    await render(<Owner start={day(10)} end={day(15)} />)
    await gridOf()
    // The 12th lies inside the range but is neither of its ends, so the picker must give up the
    // gesture.
    await drag(12, [])
    expect(failGesture).toHaveBeenCalledTimes(1)
    expect(onRangeChange).not.toHaveBeenCalled()
  })

  test('a drag cancelled by the system changes nothing', async () => {
    await render(<Owner start={day(10)} end={day(15)} />)
    await gridOf()
    await drag(15, [20], 'cancel')
    expect(screen.getByLabelText('Range end: 15')).toBeTruthy()
  })

  test('a screen reader can move either end by a day, but not before the minimum', async () => {
    await render(<Owner start={day(10)} end={day(15)} minimum={day(10)} />)
    const step = (label: string, actionName: string) =>
      fireEvent(screen.getByLabelText(label), 'accessibilityAction', {nativeEvent: {actionName}})
    await step('Range end: 15', 'increment')
    await step('Range start: 10', 'decrement')
    // Only the first step is reported, because the start already stands on the minimum.
    expect(onRangeChange.mock.calls).toEqual([[10, 16]])
  })
})
