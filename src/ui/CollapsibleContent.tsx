import {type ReactNode, useEffect, useState} from 'react'
import {type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import Animated, {useAnimatedStyle, useSharedValue, withTiming} from 'react-native-reanimated'
import {scheduleOnRN} from 'react-native-worklets'
import {COLLAPSE_TIMING} from './kit/AnimatedChevron'

interface CollapsibleContentProps {
  expanded: boolean
  children: ReactNode
  contentStyle?: StyleProp<ViewStyle>
  /** When fully expanded, shadows and popovers aren't clipped. */
  allowOverflowWhenExpanded?: boolean
}

/** A collapsible block. When collapsed, its content is unmounted and loses its state. */
export function CollapsibleContent({
  expanded,
  children,
  contentStyle,
  allowOverflowWhenExpanded = false,
}: CollapsibleContentProps) {
  const progress = useSharedValue(expanded ? 1 : 0)
  const height = useSharedValue(0)
  const [mounted, setMounted] = useState(expanded)
  const [fullyOpen, setFullyOpen] = useState(expanded)
  if (expanded && !mounted) setMounted(true)
  if (!expanded && fullyOpen) setFullyOpen(false)

  useEffect(() => {
    if (!expanded) {
      progress.set(withTiming(0, COLLAPSE_TIMING))
      const timer = setTimeout(() => setMounted(false), COLLAPSE_TIMING.duration)
      return () => clearTimeout(timer)
    }
    let isCancelled = false
    const opened = () => {
      if (!isCancelled) setFullyOpen(true)
    }
    progress.set(
      withTiming(1, COLLAPSE_TIMING, finished => {
        if (finished) scheduleOnRN(opened)
      }),
    )
    return () => {
      isCancelled = true
    }
  }, [expanded, progress])

  const collapseStyle = useAnimatedStyle(() => {
    const shown = progress.get()
    const contentHeight = height.get()
    return contentHeight > 0 ? {height: contentHeight * shown, opacity: shown} : {opacity: shown}
  })

  if (!mounted) return null
  return (
    <Animated.View
      style={[
        !(fullyOpen && allowOverflowWhenExpanded) && styles.clipped,
        !expanded && styles.ignoresTouches,
        collapseStyle,
      ]}
    >
      <View
        style={contentStyle}
        onLayout={({nativeEvent}) => height.set(nativeEvent.layout.height)}
      >
        {children}
      </View>
    </Animated.View>
  )
}

const styles = StyleSheet.create({
  clipped: {overflow: 'hidden'},
  ignoresTouches: {pointerEvents: 'none'},
})
