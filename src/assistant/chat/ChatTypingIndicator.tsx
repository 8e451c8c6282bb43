import {useEffect} from 'react'
import {StyleSheet, View} from 'react-native'
import Animated, {
  cancelAnimation,
  interpolate,
  useAnimatedStyle,
  useSharedValue,
  withDelay,
  withRepeat,
  withSequence,
  withTiming,
} from 'react-native-reanimated'
import {useReduceMotion} from '@/ui/loaders/useReduceMotion'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from '../copy'

const DIM = 0.45
const FADE = {duration: 260}
const STEP_MS = 140

export function ChatTypingIndicator() {
  const themed = useThemedStyles(indicatorStyles)
  return (
    <View
      accessible
      aria-live="polite"
      aria-label={aiScreenCopy.assistantTyping}
      style={themed.bubble}
    >
      <View style={styles.dots}>
        {[0, 1, 2].map(index => (
          <Dot key={index} index={index} />
        ))}
      </View>
      <Text style={themed.text}>{aiScreenCopy.assistantTyping}</Text>
    </View>
  )
}

function Dot({index}: {index: number}) {
  const themed = useThemedStyles(indicatorStyles)
  const isStill = useReduceMotion()
  const opacity = useSharedValue(DIM)
  useEffect(() => {
    if (isStill) return
    const pulse = withSequence(
      withDelay(index * STEP_MS, withTiming(1, FADE)),
      withTiming(DIM, FADE),
      withTiming(DIM, FADE),
    )
    opacity.set(withRepeat(pulse, -1))
    return () => {
      cancelAnimation(opacity)
      opacity.set(DIM)
    }
  }, [opacity, index, isStill])
  const pulsing = useAnimatedStyle(() => ({
    opacity: opacity.get(),
    transform: [{translateY: interpolate(opacity.get(), [DIM, 1], [0, -2])}],
  }))
  return <Animated.View style={[themed.dot, pulsing]} />
}

const styles = StyleSheet.create({dots: {flexDirection: 'row', gap: 4}})

const indicatorStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bubble: {
      alignSelf: 'flex-start',
      minHeight: 34,
      paddingHorizontal: 12,
      borderRadius: 14,
      borderBottomLeftRadius: 5,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      backgroundColor: colors.cream,
    },
    dot: {width: 5, height: 5, borderRadius: 2.5, backgroundColor: colors.amber},
    text: {fontSize: 12, lineHeight: 16, color: colors.muted},
  })
