import {act, renderHook} from '@testing-library/react-native'
import {DeviceEventEmitter, Dimensions, Keyboard} from 'react-native'
import {useKeyboardLift} from './useKeyboardLift'

const emitKeyboardEvent = (event: 'keyboardDidShow' | 'keyboardDidHide', height: number) => {
  const screenY = Dimensions.get('window').height - height
  DeviceEventEmitter.emit(event, {duration: 0, endCoordinates: {screenY, height}})
}

test('the lift is the height of a keyboard that was already open, and 0 after it closes', async () => {
  expect(Keyboard.isVisible()).toBe(false)
  emitKeyboardEvent('keyboardDidShow', 300)
  const {result} = await renderHook(useKeyboardLift)
  expect(result.current).toBe(300)
  await act(async () => emitKeyboardEvent('keyboardDidHide', 0))
  expect(result.current).toBe(0)
})
