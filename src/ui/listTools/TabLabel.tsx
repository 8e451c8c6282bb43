import type {StyleProp, TextStyle} from 'react-native'
import Animated, {
  interpolateColor,
  type SharedValue,
  useAnimatedStyle,
} from 'react-native-reanimated'
import {Text} from '../Text'

const AnimatedText = Animated.createAnimatedComponent(Text)

interface TabPosition {
  /** Position of the indicator as a tab index, fractional during its animation. */
  tabProgress: SharedValue<number>
  index: number
}

const distanceOf = (progress: number, index: number) => {
  'worklet'
  return Math.min(Math.abs(progress - index), 1)
}

/** Makes a tab's content more opaque and slightly larger as the indicator approaches. */
const emphasisAt = (distance: number) => {
  'worklet'
  return {opacity: 1 - 0.22 * distance, transform: [{scale: 1.015 - 0.03 * distance}]}
}

export const useTabPresence = ({tabProgress, index}: TabPosition) =>
  useAnimatedStyle(() => emphasisAt(distanceOf(tabProgress.get(), index)))

interface TabLabelProps extends TabPosition {
  /** Colors of the label when the tab is active and inactive. */
  colors: readonly [string, string]
  style: StyleProp<TextStyle>
  children: string
}

export function TabLabel({tabProgress, index, colors, style, children}: TabLabelProps) {
  const [activeColor, inactiveColor] = colors
  const animatedStyle = useAnimatedStyle(() => {
    const distance = distanceOf(tabProgress.get(), index)
    return {
      ...emphasisAt(distance),
      color: interpolateColor(distance, [0, 1], [activeColor, inactiveColor]),
    }
  })
  return (
    <AnimatedText numberOfLines={1} style={[style, animatedStyle]}>
      {children}
    </AnimatedText>
  )
}
