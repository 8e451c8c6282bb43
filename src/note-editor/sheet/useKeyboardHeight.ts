import {useEffect, useState} from 'react'
import {Keyboard} from 'react-native'

/** Returns the height of the open keyboard, or 0 if it is closed or `isEnabled` is false. */
export function useKeyboardHeight(isEnabled: boolean): number {
  const [height, setHeight] = useState(0)
  useEffect(() => {
    if (!isEnabled) return
    // No event is emitted for a keyboard that is already open.
    if (Keyboard.isVisible()) setHeight(Keyboard.metrics()?.height ?? 0)
    const shown = Keyboard.addListener('keyboardDidShow', ({endCoordinates}) =>
      setHeight(endCoordinates.height),
    )
    const hidden = Keyboard.addListener('keyboardDidHide', () => setHeight(0))
    return () => {
      shown.remove()
      hidden.remove()
      setHeight(0)
    }
  }, [isEnabled])
  return height
}
