import {useEffect, useState} from 'react'
import {Keyboard} from 'react-native'

/** Of the open keyboard; 0 while there is none, or while nobody asks. */
export function useKeyboardHeight(isAsked: boolean): number {
  const [height, setHeight] = useState(0)
  useEffect(() => {
    if (!isAsked) return
    // One that is open already is told of only when it changes.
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
  }, [isAsked])
  return height
}
