import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {UndoDeleteToast} from './UndoDeleteToast'

test('counts down to 1, restarts for the next delete and has an undo button', async () => {
  jest.useFakeTimers()
  const onUndo = jest.fn()
  const view = await render(<UndoDeleteToast id="1" message="Task deleted" onUndo={onUndo} />, {
    wrapper: ScreenFrame,
  })
  expect(screen.getByText('5')).toBeTruthy()
  await act(async () => jest.advanceTimersByTime(7000))
  expect(screen.getByText('1')).toBeTruthy()

  await view.rerender(<UndoDeleteToast id="2" message="Note deleted" onUndo={onUndo} />)
  expect(screen.getByText('5')).toBeTruthy()
  await fireEvent.press(screen.getByRole('button'))
  expect(onUndo).toHaveBeenCalledTimes(1)
})
