import {useState} from 'react'
import type {LayoutChangeEvent} from 'react-native'

/** Cards below this width share the day's width with others and show little besides the title. */
const MAX_NARROW_WIDTH = 200
/** Below this width, the details get less space, so that long words in the title fit. */
const MAX_TIGHT_WIDTH = 240

/** Returns the card's width, which is 0 until the card is laid out. */
export function useCardWidth() {
  const [width, setWidth] = useState(0)
  return {
    width,
    isNarrow: width > 0 && width < MAX_NARROW_WIDTH,
    isTight: width >= MAX_NARROW_WIDTH && width < MAX_TIGHT_WIDTH,
    onLayout: ({nativeEvent}: LayoutChangeEvent) => {
      const next = nativeEvent.layout.width
      setWidth(last => (Math.abs(last - next) < 0.5 ? last : next))
    },
  }
}
