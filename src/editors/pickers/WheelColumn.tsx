import {type ComponentRef, useEffect, useLayoutEffect, useRef} from 'react'
import {
  type NativeScrollEvent,
  type NativeSyntheticEvent,
  Platform,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native'
import {padToTwoDigits} from '@/i18n/units'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {adjustableProps, stepByArrowKey} from '../adjustable'

interface WheelColumnProps {
  values: readonly number[]
  /** If this isn't in `values`, no row is highlighted until the user scrolls. */
  selected: number
  /** Called for every row that passes the middle, so that "Done" always uses the visible value. */
  onChange: (value: number) => void
  /** Called when the wheel has stopped on the reported value. */
  onRest?: () => void
  accessibilityLabel: string
  incrementAccessibilityLabel: string
  decrementAccessibilityLabel: string
}

type ScrollEvent = NativeSyntheticEvent<NativeScrollEvent>

const ROW_HEIGHT = 38
/** Browsers don't report the end of a drag or of its momentum, so scrolling counts as finished after this pause. */
const SETTLE_MS = 90

/** A scrollable column of numbers. The middle row is selected. */
export function WheelColumn({
  values,
  selected,
  onChange,
  onRest,
  accessibilityLabel,
  incrementAccessibilityLabel,
  decrementAccessibilityLabel,
}: WheelColumnProps) {
  const themed = useThemedStyles(wheelStyles)
  // Rows keep their height when the font size is larger.
  const lineHeight = ROW_HEIGHT / useWindowDimensions().fontScale
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null)
  /** The row to which the wheel was last scrolled. */
  const row = useRef(0)
  const isScrolling = useRef(false)
  /**
   * The value last passed to the parent. `selected` is stale when the wheel moves again before the parent rerenders.
   */
  const latest = useRef(selected)
  const pauseTimer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isAnimating = useRef(false)
  // After unmounting, browsers still report a scroll event at the top, which must be ignored.
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
      clearTimeout(pauseTimer.current)
    }
  }, [])

  const selectedRow = values.indexOf(selected)
  useLayoutEffect(() => {
    // While the user scrolls, ignore `selected`, which can be outdated.
    if (isScrolling.current) return
    latest.current = selected
    if (selectedRow < 0 || selectedRow === row.current) return
    // The scroll view can't be scrolled during its first layout.
    const scrollTimer = setTimeout(() => {
      row.current = selectedRow
      scroller.current?.scrollTo({y: selectedRow * ROW_HEIGHT, animated: false})
    })
    return () => clearTimeout(scrollTimer)
  }, [selected, selectedRow])

  const choose = (wanted: number) => {
    row.current = Math.max(0, Math.min(values.length - 1, wanted))
    const value = values[row.current]
    if (value === undefined || value === latest.current) return
    latest.current = value
    onChange(value)
  }
  const reportRest = () => {
    isScrolling.current = false
    onRest?.()
  }
  const moveTo = (wanted: number) => {
    clearTimeout(pauseTimer.current)
    choose(wanted)
    scroller.current?.scrollTo({y: row.current * ROW_HEIGHT, animated: true})
    reportRest()
  }
  /**
   * Scrolls to a selected row. On a slow device the animation can pause in between, which must not select another row.
   */
  const animateTo = (wanted: number) => {
    const before = row.current
    moveTo(wanted)
    isAnimating.current = row.current !== before
  }
  const settle = useLatestCallback((offset: number) => {
    if (!isMounted.current) return
    const wasAnimating = isAnimating.current
    isAnimating.current = false
    // The animation to a selected row ends here as well, and must not select the row again.
    if (Math.abs(offset - row.current * ROW_HEIGHT) < 1) return reportRest()
    if (wasAnimating) scroller.current?.scrollTo({y: row.current * ROW_HEIGHT, animated: false})
    else moveTo(Math.round(offset / ROW_HEIGHT))
  })
  const settleNow = ({nativeEvent}: ScrollEvent) => settle(nativeEvent.contentOffset.y)
  const follow = ({nativeEvent}: ScrollEvent) => {
    const {y} = nativeEvent.contentOffset
    clearTimeout(pauseTimer.current)
    pauseTimer.current = setTimeout(settle, SETTLE_MS, y)
    const passing = Math.round(y / ROW_HEIGHT)
    if (!isMounted.current || isAnimating.current || passing === row.current) return
    isScrolling.current = true
    choose(passing)
  }
  const step = useLatestCallback((direction: 1 | -1) =>
    animateTo(Math.max(0, values.indexOf(latest.current)) + direction),
  )

  return (
    <View
      accessible
      accessibilityLabel={accessibilityLabel}
      aria-valuemin={values[0]}
      aria-valuemax={values.at(-1)}
      aria-valuenow={selected}
      tabIndex={0}
      onKeyDown={stepByArrowKey(step)}
      {...adjustableProps(step, {
        increase: incrementAccessibilityLabel,
        decrease: decrementAccessibilityLabel,
      })}
      style={styles.wheel}
    >
      <View style={themed.band} />
      <ScrollView
        ref={scroller}
        // For screen readers the column is one control, so they skip its rows.
        aria-hidden
        importantForAccessibility="no-hide-descendants"
        // The column receives the keyboard focus, not the scroll view.
        tabIndex={-1}
        nestedScrollEnabled
        showsVerticalScrollIndicator={false}
        // Android rounds `snapToInterval` to whole pixels, so the wheel would stop between rows.
        snapToOffsets={values.map((_value, at) => at * ROW_HEIGHT)}
        decelerationRate="fast"
        scrollEventThrottle={16}
        onScroll={follow}
        onScrollBeginDrag={() => {
          isAnimating.current = false
        }}
        onScrollEndDrag={event => {
          // After a flick, the wheel continues to scroll.
          if (!event.nativeEvent.velocity?.y) settleNow(event)
        }}
        onMomentumScrollEnd={settleNow}
        style={styles.scroller}
        contentContainerStyle={styles.rows}
      >
        {values.map((value, at) => (
          <Text
            key={value}
            onPress={() => animateTo(at)}
            style={[themed.value, {lineHeight}, value === selected && themed.valueSelected]}
          >
            {padToTwoDigits(value)}
          </Text>
        ))}
      </ScrollView>
      <View style={[themed.cover, styles.top]} />
      <View style={[themed.cover, styles.bottom]} />
    </View>
  )
}

const styles = StyleSheet.create({
  wheel: {width: 56, height: 5 * ROW_HEIGHT},
  scroller: {
    flex: 1,
    // In browsers, scrolling past the end would scroll the picker around it.
    ...Platform.select<object>({web: {overscrollBehavior: 'contain'}}),
  } as ViewStyle,
  rows: {paddingVertical: 2 * ROW_HEIGHT},
  top: {top: 0},
  bottom: {bottom: 0},
})

const wheelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    band: {
      position: 'absolute',
      top: 2 * ROW_HEIGHT,
      left: 0,
      right: 0,
      height: ROW_HEIGHT,
      borderRadius: 10,
      backgroundColor: colors.cream,
    },
    cover: {
      position: 'absolute',
      left: 0,
      right: 0,
      height: ROW_HEIGHT,
      backgroundColor: colors.surface,
      pointerEvents: 'none',
    },
    value: {
      height: ROW_HEIGHT,
      fontSize: 15,
      fontVariant: ['tabular-nums'],
      textAlign: 'center',
      textAlignVertical: 'center',
      userSelect: 'none',
      color: colors.faint,
    },
    valueSelected: {fontSize: 20, fontWeight: '500', color: colors.ink},
  })
