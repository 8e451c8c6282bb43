import {act, renderHook} from '@testing-library/react-native'
import {DeviceEventEmitter, Dimensions, Keyboard} from 'react-native'
import {useKeyboardLift} from './useKeyboardLift'

const tell = (event: 'keyboardDidShow' | 'keyboardDidHide', height: number) => {
  const screenY = Dimensions.get('window').height - height
  DeviceEventEmitter.emit(event, {duration: 0, endCoordinates: {screenY, height}})
}

test('what opens over an open keyboard stands on it, and comes down with it', async () => {
  expect(Keyboard.isVisible()).toBe(false)
  tell('keyboardDidShow', 300)
  const {result} = await renderHook(useKeyboardLift)
  expect(result.current).toBe(300)
  await act(async () => tell('keyboardDidHide', 0))
  expect(result.current).toBe(0)
})
