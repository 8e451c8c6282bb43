import {useEffect, useState} from 'react'
import {Keyboard} from 'react-native'

/**
 * Returns whether the keyboard is open, which hides the tab bar. A low window doesn't hide it, as in split
 * screen.
 */
export function useBarHidden() {
  const [hidden, setHidden] = useState(false)
  useEffect(() => {
    const subscriptions = [
      // In split screen, the keyboard may cover only the other app; its height is then 0 here.
      Keyboard.addListener('keyboardDidShow', ({endCoordinates}) =>
        setHidden(endCoordinates.height > 0),
      ),
      Keyboard.addListener('keyboardDidHide', () => setHidden(false)),
    ]
    return () => subscriptions.forEach(subscription => subscription.remove())
  }, [])
  return hidden
}
