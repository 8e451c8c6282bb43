import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {DeviceEventEmitter, Keyboard, StyleSheet} from 'react-native'
import {Sheet} from '@/ui/Sheet'
import {Text} from '@/ui/Text'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {DatePickerPopover} from './datePicker/DatePickerPopover'
import {PickerLayer} from './PickerLayer'

describe('the back key closes the time wheel first, then the picker', () => {
  const onClose = jest.fn()
  const picker = (
    <PickerLayer anchor={null} closeLabel="Close date picker" onClose={onClose}>
      <DatePickerPopover showTime selectedDate={new Date(2026, 2, 11)} />
    </PickerLayer>
  )
  const closeBoth = async (pressBack: () => Promise<void>) => {
    await fireEvent.press(screen.getByLabelText('Add time'))
    await pressBack()
    expect(screen.queryByLabelText('Close time picker')).toBeNull()
    expect(onClose).not.toHaveBeenCalled()
    await pressBack()
    expect(onClose).toHaveBeenCalledTimes(1)
  }
  beforeEach(() => onClose.mockClear())

  test('on a screen, where opening hides the keyboard', async () => {
    const dismiss = jest.spyOn(Keyboard, 'dismiss')
    await render(<ScreenFrame>{picker}</ScreenFrame>)
    expect(dismiss).toHaveBeenCalled()
    await closeBoth(() => act(async () => DeviceEventEmitter.emit('hardwareBackPress')))
  })

  test('over a sheet, whose window gets the key, and last the sheet', async () => {
    const onCloseSheet = jest.fn()
    const sheet = (overlay: React.ReactNode) => (
      <ScreenFrame>
        <Sheet visible onClose={onCloseSheet} overlay={overlay} />
      </ScreenFrame>
    )
    const {rerender} = await render(sheet(picker))
    const [sheetWindow] = screen.container.queryAll(({type}) => type === 'Modal')
    const pressBack = () => fireEvent(sheetWindow!, 'requestClose')
    await closeBoth(pressBack)
    expect(onCloseSheet).not.toHaveBeenCalled()
    await rerender(sheet(null))
    await pressBack()
    expect(onCloseSheet).toHaveBeenCalledTimes(1)
  })
})

test('the picker moves above a keyboard that it opens itself', async () => {
  await render(
    <ScreenFrame>
      <PickerLayer anchor={null} closeLabel="Close reminder picker" onClose={() => {}}>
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
