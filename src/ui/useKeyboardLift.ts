import {useEffect, useState} from 'react'
import {Keyboard, type KeyboardEvent, useWindowDimensions} from 'react-native'

/** How far something at the window's bottom has to rise to stand on an open keyboard. */
export function useKeyboardLift() {
  const {height: windowHeight} = useWindowDimensions()
  const [lift, setLift] = useState(0)
  useEffect(() => {
    const follow = (event: KeyboardEvent, next: number) => {
      Keyboard.scheduleLayoutAnimation(event)
      // A low bar, such as the suggestions of a hardware keyboard, covers nothing that matters.
      setLift(next > 100 ? next : 0)
    }
    const shown = Keyboard.addListener('keyboardDidShow', event =>
      follow(event, windowHeight - event.endCoordinates.screenY),
    )
    const hidden = Keyboard.addListener('keyboardDidHide', event => follow(event, 0))
    return () => {
      shown.remove()
      hidden.remove()
    }
  }, [windowHeight])
  return lift
}
