import {fireEvent, render, screen} from '@testing-library/react-native'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {SwipeableRow} from './SwipeableRow'
import {Text} from './Text'

test('each side has its own actions, and a press runs just that one', async () => {
  const remove = jest.fn()
  const move = jest.fn()
  await render(
    <ScreenFrame>
      <SwipeableRow
        leftActions={[]}
        rightActions={[
          {label: 'Move', icon: 'folder-outline', tone: 'blue', onPress: move},
          {label: 'Delete', icon: 'trash-outline', tone: 'rose', onPress: remove},
        ]}
      >
        <Text>Buy milk</Text>
      </SwipeableRow>
    </ScreenFrame>,
  )
  expect(screen.getAllByRole('button')).toHaveLength(2)
  await fireEvent.press(screen.getByRole('button', {name: 'Delete'}))
  expect(remove).toHaveBeenCalledTimes(1)
  expect(move).not.toHaveBeenCalled()
})
