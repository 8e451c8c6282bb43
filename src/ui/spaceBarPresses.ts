import {type KeyDownEvent, Platform} from 'react-native'

/** In the browser the space bar presses buttons only; this is for switches, radio buttons and tabs. */
export const spaceBarPresses = (onPress: () => void) =>
  Platform.OS === 'web' && {
    onKeyDown: (event: KeyDownEvent) => {
      if (event.nativeEvent.key !== ' ') return
      event.preventDefault()
      onPress()
    },
  }
