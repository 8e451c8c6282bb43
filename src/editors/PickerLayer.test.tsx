import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {DeviceEventEmitter, Keyboard, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {DatePickerPopover} from './datePicker/DatePickerPopover'
import {PickerLayer} from './PickerLayer'

test('opening hides the keyboard; the back key closes the time wheel first, then the picker', async () => {
  const dismiss = jest.spyOn(Keyboard, 'dismiss')
  const onClose = jest.fn()
  await render(
    <ScreenFrame>
      <PickerLayer anchor={null} closeLabel="Close date picker" onClose={onClose}>
        <DatePickerPopover showTime selectedDate={new Date(2026, 2, 11)} />
      </PickerLayer>
    </ScreenFrame>,
  )
  expect(dismiss).toHaveBeenCalled()
  await fireEvent.press(screen.getByLabelText('Add time'))

  const pressBack = () => act(async () => DeviceEventEmitter.emit('hardwareBackPress'))
  await pressBack()
  expect(screen.queryByLabelText('Close time picker')).toBeNull()
  expect(onClose).not.toHaveBeenCalled()
  await pressBack()
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a keyboard opened by the picker itself raises it', async () => {
  await render(
    <ScreenFrame>
      <PickerLayer
        anchor={null}
        closeLabel="Close reminder picker"
        onClose={() => {}}
        testID="layer"
      >
        <Text>15 min</Text>
      </PickerLayer>
    </ScreenFrame>,
  )
  const cardBottom = () => {
    let host = screen.getByText('15 min').parent
    while (host && StyleSheet.flatten(host.props.style)?.bottom === undefined) host = host.parent
    return Number(StyleSheet.flatten(host?.props.style)?.bottom)
  }
  const before = cardBottom()
  await act(async () =>
    DeviceEventEmitter.emit('keyboardDidShow', {duration: 0, endCoordinates: {screenY: 1034}}),
  )
  expect(cardBottom() - before).toBe(300)
})
