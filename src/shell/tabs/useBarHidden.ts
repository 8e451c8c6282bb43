import {useEffect, useState} from 'react'
import {Dimensions, Keyboard, Platform, useWindowDimensions} from 'react-native'

/** A window that lost more than this to the screen has lost it to a keyboard. */
const KEYBOARD_HEIGHT = 120

/** The bar makes room for the keyboard. It comes back only when the keyboard says that it has gone. */
export function useBarHidden() {
  const [hidden, setHidden] = useState(false)
  const {height} = useWindowDimensions()

  useEffect(() => {
    const subscriptions = [
      Keyboard.addListener('keyboardDidShow', () => setHidden(true)),
      Keyboard.addListener('keyboardDidHide', () => setHidden(false)),
    ]
    return () => subscriptions.forEach(subscription => subscription.remove())
  }, [])

  useEffect(() => {
    // A browser's window is as small as its user likes it.
    if (Platform.OS === 'web') return
    if (Dimensions.get('screen').height - height > KEYBOARD_HEIGHT) setHidden(true)
  }, [height])

  return hidden
}
