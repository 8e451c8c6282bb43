/*
 * Renders the pickers on a fake clock, operates them by their visible texts and accessibility
 * labels, and checks what reaches the two shared mocks. `show` puts a picker in its frame, then
 * `press` and `step` act on the current screen, so the order of the awaited calls is the user's
 * order. Edits build up inside a picker until a confirming button reports them. Many tests
 * therefore first expect silence from `onChange` and then one exact value.
 */
import {fireEvent, render, screen} from '@testing-library/react-native'
import type {Workspace} from '@/data/types'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {DurationContent} from './DurationContent'
import {ReminderPickerContent, type ReminderPickerContentProps} from './ReminderPicker'
import {TimeWheelPickerPopover} from './TimeWheelPickerPopover'
import {WorkspacesPopover} from './WorkspacesPopover'

const onChange = jest.fn()
const onClose = jest.fn()

/**
 * Months count from zero, so this is 11 March, 10:20 local time. `at` builds dates in the same
 * month and zone, which keeps the expected ISO strings independent of the machine's time zone.
 */
const now = new Date(2026, 2, 11, 10, 20)
const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute)

const show = (picker: React.ReactElement) => render(<ScreenFrame>{picker}</ScreenFrame>)
/**
 * `getByText` throws unless exactly one element matches, so a press also checks that the text is
 * on screen.
 */
const press = (name: string) => fireEvent.press(screen.getByText(name))
/**
 * The label contains the wheel's current value, so finding "Hours: 10" also proves that the wheel
 * stands at 10 before it is stepped.
 */
const step = (wheel: string, actionName: string) =>
  fireEvent(screen.getByLabelText(wheel), 'accessibilityAction', {nativeEvent: {actionName}})

beforeEach(() => {
  // `queueMicrotask` stays real, so callbacks queued through it run without a test advancing the
  // fake clock.
  jest.useFakeTimers({now, doNotFake: ['queueMicrotask']})
  // The mocks are shared by the tests. Without clearing, calls from an earlier test would break
  // the `not.toHaveBeenCalled` checks.
  jest.clearAllMocks()
})
afterEach(() => jest.useRealTimers())

describe('time range', () => {
  const showRange = (start?: string, end?: string) =>
    show(<TimeWheelPickerPopover start={start} end={end} onDone={onChange} onCancel={onClose} />)

  test('moving the start moves the end as well, moving the end doesn’t move the start', async () => {
    // The range lasts 53 minutes. One hour up gives 11:07 to 12:00, and the End wheel then moves
    // one step of five minutes to 12:05 while the start stays.
    await showRange('10:07', '11:00')
    await step('Hours: 10', 'increment')
    await press('End')
    await step('Minutes: 0', 'increment')
    await press('Done')
    expect(onChange).toHaveBeenCalledWith({start: '11:07', end: '12:05'})
  })

  test('“Done” uses the value of a scrolling wheel, and hours that it passes don’t shorten the range', async () => {
    await showRange('09:00', '12:00')
    // A wheel's scroll view is recognised by its `snapToOffsets` prop. The first match is the
    // start's hour wheel.
    const [hours] = screen.container.queryAll(({props}) => Boolean(props.snapToOffsets))
    // Passing 23 is the trap: 23:00 plus three hours is cut at 23:59, leaving 59 minutes. If that
    // became the new duration, stopping at 14 would give 14:59 instead of 17:00.
    for (const row of [23, 14])
      await fireEvent.scroll(hours!, {nativeEvent: {contentOffset: {x: 0, y: 38 * row}}})
    await press('Done')
    expect(onChange).toHaveBeenCalledWith({start: '14:00', end: '17:00'})
  })

  test('an end before the start can’t be saved', async () => {
    await showRange('10:00', '10:30')
    await press('End')
    // The end becomes 09:30, before the 10:00 start, so the next "Done" must report nothing.
    await step('Hours: 10', 'decrement')
    await press('Done')
    expect(onChange).not.toHaveBeenCalled()
    // A preset counts from the start and ignores the invalid end: 10:00 plus 120 minutes is 12:00.
    await press('2 hours')
    await press('Done')
    expect(onChange).toHaveBeenCalledWith({start: '10:00', end: '12:00'})
  })

  test('different times from the parent reset the selection', async () => {
    const {rerender} = await showRange('10:00', '10:30')
    await press('1 hour')
    // The unsaved 10:00 to 11:00 selection must give way to the new props. They have no end, so
    // the default 30 minutes apply and the result is 15:30.
    await rerender(
      <ScreenFrame>
        <TimeWheelPickerPopover start="15:00" onDone={onChange} onCancel={onClose} />
      </ScreenFrame>,
    )
    await press('Done')
    expect(onChange).toHaveBeenCalledWith({start: '15:00', end: '15:30'})
  })
})

describe('duration', () => {
  const showDuration = (minutes: number) =>
    show(<DurationContent minutes={minutes} onChange={onChange} onClose={onClose} />)

  test('is reported only by “Done”', async () => {
    await showDuration(0)
    await press('Done')
    // With a duration of zero, "Done" must not even close the picker.
    expect(onClose).not.toHaveBeenCalled()
    await press('1h30')
    // The preset sets the wheels to 1:30, and one step makes 1:35, which is reported as 95.
    await step('Minutes: 30 m', 'increment')
    expect(onChange).not.toHaveBeenCalled()
    await press('Done')
    expect(onChange).toHaveBeenCalledWith(95)
    expect(onClose).toHaveBeenCalledTimes(1)
  })

  test('a value too short for the wheels can still be cleared', async () => {
    // Two minutes round to 0:00 on the wheels, yet a stored value exists, so clearing must still
    // report null.
    await showDuration(2)
    await press('Clear duration')
    expect(onChange).toHaveBeenCalledWith(null)
  })
})

describe('reminder', () => {
  // The defaults describe an item on 12 March at 18:00 without reminders. `props` is spread last
  // so that a test can override them.
  const showReminders = (props: Partial<ReminderPickerContentProps>) =>
    show(
      <ReminderPickerContent
        value={[]}
        date={at(12, 18)}
        dateHasTime
        onChange={onChange}
        onClose={onClose}
        {...props}
      />,
    )
  const type = (text: string) => fireEvent.changeText(screen.getByLabelText('Custom time'), text)

  test('before the time of the item', async () => {
    await showReminders({})
    await press('Remind before the event')
    expect(onChange).toHaveBeenCalledWith([
      {kind: 'before', offsetMinutes: 15, remindAt: at(12, 17, 45).toISOString()},
    ])
    expect(onClose).toHaveBeenCalledTimes(1)
  })

  test('“before” is disabled for a date without a time', async () => {
    await showReminders({dateHasTime: false})
    // This press must have no effect: the result below still has the kind "after".
    await press('Before')
    await press('Tomorrow')
    // The clock moves on while the picker is open. The expected 10:25 shows that the offset counts
    // from the moment of saving, not of opening.
    jest.setSystemTime(at(11, 10, 25))
    await press('Remind later')
    expect(onChange).toHaveBeenCalledWith([
      {kind: 'after', offsetMinutes: 1440, remindAt: at(12, 10, 25).toISOString()},
    ])
  })

  test('a custom number uses the selected unit, and an empty one selects nothing', async () => {
    await showReminders({date: at(20, 18)})
    await type('2a')
    await press('min')
    await press('days')
    // Emptying the field clears the number but keeps the unit, so the later "2" still means two
    // days, or 2880 minutes.
    await type('')
    await press('Remind before the event')
    expect(onChange).not.toHaveBeenCalled()
    await type('2')
    await press('Remind before the event')
    expect(onChange).toHaveBeenCalledWith([
      {kind: 'before', offsetMinutes: 2880, remindAt: at(18, 18).toISOString()},
    ])
  })

  test('a reminder in the past can’t be saved, unless the record is recurring', async () => {
    // Fifteen minutes before 10:30 is 10:15, already past at 10:20.
    await showReminders({date: at(11, 10, 30)})
    await press('Remind before the event')
    expect(onChange).not.toHaveBeenCalled()

    // `screen` now refers to this second render. The same offset is accepted here, and the result
    // has no `remindAt`.
    await showReminders({date: at(11, 10, 30), relativeOnly: true})
    expect(screen.queryByText('Date and time')).toBeNull()
    await press('Remind before the event')
    expect(onChange).toHaveBeenCalledWith([{kind: 'before', offsetMinutes: 15}])
  })

  test('an absolute reminder starts with the next quarter of an hour, and one in the past can’t be saved', async () => {
    await showReminders({date: at(11, 0), dateHasTime: false})
    await press('Date and time')
    // The picker opened at 10:20 and offers 10:30. At 10:31 that time has passed and saving is
    // refused; at 10:29 the same selection goes through.
    jest.setSystemTime(at(11, 10, 31))
    await press('Done')
    expect(onClose).not.toHaveBeenCalled()
    jest.setSystemTime(at(11, 10, 29))
    await press('Done')
    const remindAt = at(11, 10, 30).toISOString()
    expect(onChange).toHaveBeenCalledWith([{kind: 'absolute', remindAt}])
  })

  test('an existing reminder can only be removed', async () => {
    const after = {kind: 'after', offsetMinutes: 60} as const
    // The picker shows the "before" reminder, and removing it must leave the "after" one in the
    // reported list.
    await showReminders({value: [{kind: 'before', offsetMinutes: 30}, after]})
    expect(screen.getByText('30 min before')).toBeTruthy()
    expect(screen.queryByLabelText('Custom time')).toBeNull()
    await press('Remove reminder')
    expect(onChange).toHaveBeenCalledWith([after])
  })
})

test('the selected workspace can be selected again, or none', async () => {
  const home = {id: 'w1', name: 'Home'} as Workspace
  await show(
    <WorkspacesPopover workspaces={[home]} selectedWorkspaceId="w1" onChooseWorkspace={onChange} />,
  )
  await press('Home')
  await press('No workspace')
  // Comparing the whole call list checks order as well: the full workspace object first, then null
  // for none.
  expect(onChange.mock.calls).toEqual([[home], [null]])
})
