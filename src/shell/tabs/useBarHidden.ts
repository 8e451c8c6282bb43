import {useEffect, useState} from 'react'
import {Keyboard} from 'react-native'

/** The bar makes room for the keyboard, and for nothing else: a window may be low, as in split screen. */
export function useBarHidden() {
  const [hidden, setHidden] = useState(false)
  useEffect(() => {
    const subscriptions = [
      // In split screen the keyboard may cover only the other app, and then takes no height from this one.
      Keyboard.addListener('keyboardDidShow', ({endCoordinates}) =>
        setHidden(endCoordinates.height > 0),
      ),
      Keyboard.addListener('keyboardDidHide', () => setHidden(false)),
    ]
    return () => subscriptions.forEach(subscription => subscription.remove())
  }, [])
  return hidden
}
