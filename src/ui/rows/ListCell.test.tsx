import {render, screen} from '@testing-library/react-native'
import {createRef} from 'react'
import {Animated, StyleSheet, type View} from 'react-native'
import {ListCell, slideRows} from './ListCell'

/** Renders the cell of a row at the given index. */
const cell = (index: number) => (
  <ListCell
    ref={createRef<View>() as never}
    index={index}
    testID="cell"
    style={{position: 'absolute', top: 60 * index}}
  />
)

test.each([
  ['jumps without slideRows', false, 0],
  ['slides from its old position after slideRows', true, 60],
])('a row that moves up %s', async (_way, isSliding, shift) => {
  // Stops the animation at its start.
  const timing = jest
    .spyOn(Animated, 'timing')
    .mockReturnValue({start() {}, stop() {}, reset() {}} as never)
  const {rerender} = await render(cell(2))
  if (isSliding) slideRows(250, null, false)
  await rerender(cell(1))
  const {top, transform} = StyleSheet.flatten(screen.getByTestId('cell').props.style)
  expect([top, transform]).toEqual([60, [{translateY: shift}]])
  expect(timing).toHaveBeenCalledTimes(isSliding ? 1 : 0)
  timing.mockRestore()
})
