/*
 * Drives a `WheelColumn` of twelve minutes through simulated scroll, drag, press, key and
 * accessibility events. Fake timers control its pause detection, and two shared mocks record the
 * selected values and the rests. Offsets are in pixels with rows 38 high, so row 5, the value 25,
 * is at 190.
 */
import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {WheelColumn} from './WheelColumn'

const MINUTES = Array.from({length: 12}, (_, step) => 5 * step)
const chosen = jest.fn()
const rested = jest.fn()

/**
 * Passes each chosen value back as `selected`, as a real parent does.
 */
function Wheel({first}: {first: number}) {
  const [selected, setSelected] = useState(first)
  return (
    <ScreenFrame>
      <WheelColumn
        values={MINUTES}
        selected={selected}
        onChange={value => {
          chosen(value)
          setSelected(value)
        }}
        onRest={rested}
        accessibilityLabel="Minutes"
        incrementAccessibilityLabel="Increase"
        decrementAccessibilityLabel="Decrease"
      />
    </ScreenFrame>
  )
}

/**
 * Runs inside `act`, so that state updates caused by the timers are applied before the next check.
 */
const pass = (ms: number) => act(async () => jest.advanceTimersByTime(ms))
const scrollEvent = (y: number, velocity = 0) => ({
  nativeEvent: {contentOffset: {x: 0, y}, velocity: {x: 0, y: velocity}},
})
const wheel = () => screen.getByLabelText('Minutes')
const row = (text: string) => screen.getByText(text, {includeHiddenElements: true})
/**
 * Climbs from the first row to the scroll view, which has the handlers. The rows are hidden from
 * accessibility, so the query must include hidden elements.
 */
const roller = () => row('00').parent!.parent!
const scroll = (y: number) => fireEvent(roller(), 'scroll', scrollEvent(y))
const step = (actionName: string) =>
  fireEvent(wheel(), 'accessibilityAction', {nativeEvent: {actionName}})

beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
})
afterEach(() => jest.useRealTimers())

test('rows are selected while scrolling, and a pause ends scrolling if there is no other event', async () => {
  await render(<Wheel first={10} />)
  // Runs the deferred first scroll, which puts the wheel on row 2.
  await pass(0)
  await scroll(130)
  await pass(80)
  // 200 / 38 rounds to row 5. The event also restarts the pause of 90 ms, so 80 ms later the wheel
  // isn't at rest yet.
  await scroll(200)
  expect(chosen.mock.calls).toEqual([[15], [25]])
  await pass(80)
  expect(rested).not.toHaveBeenCalled()
  await pass(10)
  expect(rested).toHaveBeenCalledTimes(1)
  // The wheel's own animation to the row doesn't select it again.
  await scroll(190)
  await pass(500)
  expect(chosen).toHaveBeenCalledTimes(2)
})

test('a drag selects a row when it ends, a flick after its momentum', async () => {
  await render(<Wheel first={0} />)
  await fireEvent(roller(), 'scrollEndDrag', scrollEvent(80))
  expect(chosen.mock.calls).toEqual([[10]])
  await fireEvent(roller(), 'scrollEndDrag', scrollEvent(150, 2))
  expect(chosen).toHaveBeenCalledTimes(1)
  // Far beyond the end, so the row is limited to the last one, 55.
  await fireEvent(roller(), 'momentumScrollEnd', scrollEvent(9999))
  expect(chosen).toHaveBeenLastCalledWith(55)
})

test('a tap, a screen reader and the arrow keys select a row', async () => {
  await render(<Wheel first={0} />)
  await fireEvent.press(row('45'))
  await step('increment')
  await step('increment')
  // Already at 55, so this step reports nothing.
  await step('increment')
  await fireEvent(wheel(), 'keyDown', {nativeEvent: {key: 'ArrowDown'}, preventDefault: () => {}})
  expect(chosen.mock.calls.flat()).toEqual([45, 50, 55, 50])
})

test('a slow animation to the selected row selects no other row', async () => {
  await render(<Wheel first={10} />)
  await pass(0)
  await step('increment')
  // 85 is nearest to row 2, the old value, but the wheel is still on its way to row 3 at 114.
  await scroll(85)
  await pass(500)
  expect(chosen.mock.calls).toEqual([[15]])
  // Scrolling by the user afterwards selects a row again.
  await scroll(190)
  await pass(500)
  expect(chosen).toHaveBeenLastCalledWith(25)
})

test('a value that isn’t in the list is kept until the user scrolls', async () => {
  await render(<Wheel first={7} />)
  await scroll(0)
  await pass(500)
  expect(chosen).not.toHaveBeenCalled()
  // 7 has no row, so the step counts from row 0 and reaches 5.
  await step('increment')
  expect(chosen.mock.calls).toEqual([[5]])
})

test('an unmounted wheel selects nothing', async () => {
  const {unmount} = await render(<Wheel first={10} />)
  await pass(0)
  // Taken before unmounting, because the element can't be found afterwards.
  const {onScroll} = roller().props as {onScroll: (event: object) => void}
  await unmount()
  onScroll(scrollEvent(0))
  await pass(500)
  expect(chosen).not.toHaveBeenCalled()
})
