import {useEffect, useState} from 'react'
import {Keyboard, type KeyboardEvent, useWindowDimensions} from 'react-native'

/** A lower bar, such as the suggestions of a hardware keyboard, covers nothing that matters. */
const LOWEST_KEYBOARD = 100

/** One that was open before is told of only when it changes. */
const findKeyboardTop = () => (Keyboard.isVisible() ? (Keyboard.metrics()?.screenY ?? null) : null)

/** How far something at the window's bottom has to rise to stand on an open keyboard. */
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
  return lift > LOWEST_KEYBOARD ? lift : 0
}
