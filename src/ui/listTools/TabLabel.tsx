import type {StyleProp, TextStyle} from 'react-native'
import Animated, {
  interpolateColor,
  type SharedValue,
  useAnimatedStyle,
} from 'react-native-reanimated'
import {Text} from '../Text'

const AnimatedText = Animated.createAnimatedComponent(Text)

interface TabPlace {
  /** The place of the pill; it lies between two tabs on its way. */
  tabProgress: SharedValue<number>
  index: number
}

const distanceOf = (progress: number, index: number) => {
  'worklet'
  return Math.min(Math.abs(progress - index), 1)
}

/** What stands on a tab comes forward as the pill gets there. */
const presenceAt = (distance: number) => {
  'worklet'
  return {opacity: 1 - 0.22 * distance, transform: [{scale: 1.015 - 0.03 * distance}]}
}

export const useTabPresence = ({tabProgress, index}: TabPlace) =>
  useAnimatedStyle(() => presenceAt(distanceOf(tabProgress.get(), index)))

interface TabLabelProps extends TabPlace {
  /** On the pill, and beside it. */
  colors: readonly [string, string]
  style: StyleProp<TextStyle>
  children: string
}

export function TabLabel({tabProgress, index, colors, style, children}: TabLabelProps) {
  const [chosen, rest] = colors
  const look = useAnimatedStyle(() => {
    const distance = distanceOf(tabProgress.get(), index)
    return {...presenceAt(distance), color: interpolateColor(distance, [0, 1], [chosen, rest])}
  })
  return (
    <AnimatedText numberOfLines={1} style={[style, look]}>
      {children}
    </AnimatedText>
  )
}
