import ChevronDown from 'lucide-react-native/icons/chevron-down'
import {useEffect} from 'react'
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated'

/** Animation of all collapsible blocks. */
export const COLLAPSE_TIMING = {duration: 220, easing: Easing.out(Easing.cubic)}

interface AnimatedChevronProps {
  expanded: boolean
  collapsedDeg?: number
  expandedDeg?: number
  color?: string
  size?: number
  strokeWidth?: number
}

/** By default, points right when collapsed and down when expanded. */
export function AnimatedChevron({
  expanded,
  collapsedDeg = -90,
  expandedDeg = 0,
  color = '#9CA3AF',
  size = 17,
  strokeWidth = 2,
}: AnimatedChevronProps) {
  const progress = useSharedValue(expanded ? 1 : 0)
  useEffect(() => {
    progress.set(withTiming(expanded ? 1 : 0, COLLAPSE_TIMING))
  }, [expanded, progress])
  const turn = useAnimatedStyle(() => ({
    transform: [{rotate: `${collapsedDeg + (expandedDeg - collapsedDeg) * progress.get()}deg`}],
  }))
  return (
    <Animated.View style={turn}>
      <ChevronDown color={color} size={size} strokeWidth={strokeWidth} />
    </Animated.View>
  )
}
