import {useState} from 'react'
import type {LayoutChangeEvent} from 'react-native'

/** Narrower cards, which share the width of the day with others, show little but their name. */
const NARROW = 200
/** On the smallest phones a long word of the name needs what the facts beside it can spare. */
const TIGHT = 240

/** 0 until the card has been laid out. */
export function useCardWidth() {
  const [width, setWidth] = useState(0)
  return {
    width,
    isNarrow: width > 0 && width < NARROW,
    isTight: width >= NARROW && width < TIGHT,
    onLayout: ({nativeEvent}: LayoutChangeEvent) => {
      const next = nativeEvent.layout.width
      setWidth(last => (Math.abs(last - next) < 0.5 ? last : next))
    },
  }
}
