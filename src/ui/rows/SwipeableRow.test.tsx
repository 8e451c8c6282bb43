/*
 * Checks that pressing a revealed action first closes the row and then runs that action. The
 * mocked swipeable and the actions write to one shared array, so its order shows which came first.
 */
import {fireEvent, render, screen} from '@testing-library/react-native'
import type {ReactNode, Ref} from 'react'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {SwipeableRow} from './SwipeableRow'
import {Text} from '../Text'

/**
 * Jest hoists the mock above the imports and lets its factory use this module's variables only if
 * their names start with `mock`.
 */
const mockSteps: string[] = []

// The real row renders its actions only after a layout and a swipe, which need a device.
jest.mock('react-native-gesture-handler/ReanimatedSwipeable', () => ({
  __esModule: true,
  default: function OpenRow(props: {
    ref: Ref<object>
    children: ReactNode
    renderLeftActions?: () => ReactNode
    renderRightActions?: () => ReactNode
  }) {
    jest
      .requireActual('react')
      .useImperativeHandle(props.ref, () => ({close: () => mockSteps.push('row closes')}))
    return (
      <>
        {props.renderLeftActions?.()}
        {props.children}
        {props.renderRightActions?.()}
      </>
    )
  },
}))

test('pressing an action closes the row and runs the action', async () => {
  const action = (label: string) => ({
    label,
    icon: 'close' as const,
    onPress: () => mockSteps.push(label),
  })
  await render(
    <ScreenFrame>
      <SwipeableRow leftActions={[]} rightActions={[action('Move'), action('Delete')]}>
        <Text>Buy milk</Text>
      </SwipeableRow>
    </ScreenFrame>,
  )
  // The empty left list adds no pane, so only the right buttons count.
  expect(screen.getAllByRole('button')).toHaveLength(2)
  await fireEvent.press(screen.getByRole('button', {name: 'Delete'}))
  expect(mockSteps).toEqual(['row closes', 'Delete'])
})
