import {useEffect, useState} from 'react'
import {Keyboard, type KeyboardEvent, useWindowDimensions} from 'react-native'

/** A lower keyboard is only a suggestion bar of a hardware keyboard, which covers nothing important. */
const MIN_KEYBOARD_HEIGHT = 100

/** Events report only changes, so a keyboard that is already open is read here. */
const findKeyboardTop = () => (Keyboard.isVisible() ? (Keyboard.metrics()?.screenY ?? null) : null)

/** Returns how far a view at the window's bottom must move up to stay above the keyboard. */
export function useKeyboardLift() {
  const {height: windowHeight} = useWindowDimensions()
  const [keyboardTop, setKeyboardTop] = useState(findKeyboardTop)
  useEffect(() => {
    const follow = (event: KeyboardEvent, top: number | null) => {
      Keyboard.scheduleLayoutAnimation(event)
      setKeyboardTop(top)
    }
    const shown = Keyboard.addListener('keyboardDidShow', event =>
      follow(event, event.endCoordinates.screenY),
    )
    const hidden = Keyboard.addListener('keyboardDidHide', event => follow(event, null))
    return () => {
      shown.remove()
      hidden.remove()
    }
  }, [])
  const lift = windowHeight - (keyboardTop ?? windowHeight)
  return lift > MIN_KEYBOARD_HEIGHT ? lift : 0
}
