/*
 * Shows one value between its neighbours and turns drags, taps, arrow keys and screen reader
 * actions into steps. Drags run through the pan gesture and report counts with `onSwipe`, while
 * the other inputs go through `step`. The parent owns the values; this component just animates
 * `offset`, the small shift of the strip. After a step the rows show new values, and the strip
 * settles back to zero.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import {GestureDetector, usePanGesture} from 'react-native-gesture-handler'
import Animated, {
  cancelAnimation,
  useAnimatedStyle,
  useSharedValue,
  withSpring,
} from 'react-native-reanimated'
import {scheduleOnRN} from 'react-native-worklets'
import {useTranslation} from '@/i18n/i18n'
import {useReduceMotion} from '@/ui/loaders/useReduceMotion'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {adjustableProps, stepByArrowKey} from '../adjustable'
import {dragWheel, TIME_WHEEL_ROW_HEIGHT} from './timeWheel'

interface TimeWheelColumnProps {
  previousValue: string
  value: string
  nextValue: string
  accessibilityLabel: string
  onIncrement: () => void
  onDecrement: () => void
  /** Called with the number of steps; negative for earlier values. */
  onSwipe: (steps: number) => void
  testID?: string
}

/**
 * How far the strip is displaced after a tap before it springs back.
 */
const TAP_SHIFT = 6
const TAP_SPRING = {damping: 25, stiffness: 380, mass: 0.4}
const DRAG_SPRING = {damping: 24, stiffness: 360, mass: 0.42}

export function TimeWheelColumn({
  previousValue,
  value,
  nextValue,
  accessibilityLabel,
  onIncrement,
  onDecrement,
  onSwipe,
  testID,
}: TimeWheelColumnProps) {
  const themed = useThemedStyles(columnStyles)
  const {t} = useTranslation()
  const reduceMotion = useReduceMotion()
  const offset = useSharedValue(0)
  // The part of the drag that has not yet made a full step. It carries over between updates, so
  // slow movements add up.
  const dragRemainderY = useSharedValue(0)
  // Needed because the gesture reports its translation since the start, not since the last update.
  const lastTranslationY = useSharedValue(0)
  // The gesture calls this wrapper, so that a drag running across renders reaches the current
  // `onSwipe`.
  const commitSwipe = useLatestCallback(onSwipe)

  // The small minimum distance lets a tap on a neighbouring row remain a press.
  const pan = usePanGesture({
    minDistance: 2,
    testID,
    // A new touch may arrive while the strip is still springing back, so the animation is stopped
    // and leftovers of the last drag are cleared.
    onBegin: () => {
      cancelAnimation(offset)
      offset.set(0)
      dragRemainderY.set(0)
      lastTranslationY.set(0)
    },
    // Feeds just the new movement into the wheel: translations of 10 and then 16 count as 10 and
    // 6. With reduced motion the steps are still made, but the strip stays in place. Steps are
    // handed to the React Native thread, because the callback changes React state.
    onUpdate: ({translationY}) => {
      const {steps, remainder} = dragWheel(
        dragRemainderY.get(),
        translationY - lastTranslationY.get(),
      )
      lastTranslationY.set(translationY)
      dragRemainderY.set(remainder)
      if (!reduceMotion) offset.set(remainder)
      // Dragging down moves the previous value into the middle.
      if (steps !== 0) scheduleOnRN(commitSwipe, -steps)
    },
    // Also runs when the gesture fails or is cancelled, so the strip does not stay between two
    // rows.
    onFinalize: () => {
      dragRemainderY.set(0)
      lastTranslationY.set(0)
      offset.set(reduceMotion ? 0 : withSpring(0, DRAG_SPRING))
    },
  })

  // Changes the value first, then displaces the strip and lets it spring back. For the next value
  // it starts 6 points low and moves up, as if the row below had slid into the middle.
  const step = (direction: 1 | -1) => {
    cancelAnimation(offset)
    if (direction === 1) onIncrement()
    else onDecrement()
    offset.set(reduceMotion ? 0 : direction * TAP_SHIFT)
    // Starts from the shift set just above. Without that shift, the spring would run from 0 to 0
    // and show nothing.
    if (!reduceMotion) offset.set(withSpring(0, TAP_SPRING))
  }
  const strip = useAnimatedStyle(() => ({transform: [{translateY: offset.get()}]}))

  // The column is one adjustable element for assistive technology, announced with its label and
  // current value.
  return (
    <GestureDetector gesture={pan}>
      <View
        accessible
        accessibilityLabel={`${accessibilityLabel}: ${value}`}
        aria-valuetext={value}
        aria-valuenow={Number(value)}
        tabIndex={0}
        onKeyDown={stepByArrowKey(step)}
        {...adjustableProps(step, {increase: t('a11y.increase'), decrease: t('a11y.decrease')})}
        style={styles.column}
      >
        <Animated.View style={strip}>
          <NeighbourRow value={previousValue} onPress={() => step(-1)} />
          <View style={styles.row}>
            <Text style={themed.value}>{value}</Text>
          </View>
          <NeighbourRow value={nextValue} onPress={() => step(1)} />
        </Animated.View>
      </View>
    </GestureDetector>
  )
}

/** Only for touch: screen readers and keyboards change the column as a whole. */
function NeighbourRow({value, onPress}: {value: string; onPress: () => void}) {
  const themed = useThemedStyles(columnStyles)
  return (
    <Pressable
      accessible={false}
      aria-hidden
      importantForAccessibility="no-hide-descendants"
      focusable={false}
      tabIndex={-1}
      onPress={onPress}
      style={styles.row}
    >
      <Text style={themed.neighbour}>{value}</Text>
    </Pressable>
  )
}

/**
 * The column is exactly three rows high and clips the strip while it is shifted.
 */
const styles = StyleSheet.create({
  column: {width: 56, height: 3 * TIME_WHEEL_ROW_HEIGHT, overflow: 'hidden', userSelect: 'none'},
  row: {height: TIME_WHEEL_ROW_HEIGHT, alignItems: 'center', justifyContent: 'center'},
})

const columnStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    value: {fontSize: 18, fontWeight: '600', fontVariant: ['tabular-nums'], color: colors.ink},
    neighbour: {fontSize: 14, fontVariant: ['tabular-nums'], color: colors.faint},
  })
