import {render, screen} from '@testing-library/react-native'
import {createRef} from 'react'
import {Animated, StyleSheet, type View} from 'react-native'
import {ListCell, slideRows} from './ListCell'

/** The third row, then the second one. */
const cell = (index: number) => (
  <ListCell
    ref={createRef<View>() as never}
    index={index}
    testID="cell"
    style={{position: 'absolute', top: 60 * index}}
  />
)

test.each([
  ['jumps when nobody has asked for a motion', false, 0],
  ['slides from its old place', true, 60],
])('a row that moves up %s', async (_way, isAsked, shift) => {
  // Held at its beginning.
  const timing = jest
    .spyOn(Animated, 'timing')
    .mockReturnValue({start() {}, stop() {}, reset() {}} as never)
  const {rerender} = await render(cell(2))
  if (isAsked) slideRows(250, null, false)
  await rerender(cell(1))
  const {top, transform} = StyleSheet.flatten(screen.getByTestId('cell').props.style)
  expect([top, transform]).toEqual([60, [{translateY: shift}]])
  expect(timing).toHaveBeenCalledTimes(isAsked ? 1 : 0)
  timing.mockRestore()
})
