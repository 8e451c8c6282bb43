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
import {twoDigits} from '@/i18n/units'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {adjustableProps, stepByArrowKey} from '../adjustable'

interface WheelColumnProps {
  values: readonly number[]
  /** May be missing in `values`: then no row is marked until the wheel is moved. */
  selected: number
  /** Also for each row that passes the middle, since whoever presses Done means what they see. */
  onChange: (value: number) => void
  /** The wheel stands still on what it has reported. */
  onRest?: () => void
  accessibilityLabel: string
  incrementAccessibilityLabel: string
  decrementAccessibilityLabel: string
}

type ScrollEvent = NativeSyntheticEvent<NativeScrollEvent>

const ROW_HEIGHT = 38
/** Browsers report neither the end of a drag nor that of its momentum: a pause has to do. */
const SETTLE_MS = 90

/** A wheel of numbers whose middle row is the chosen one. */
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
  // The rows don't grow with the letters.
  const lineHeight = ROW_HEIGHT / useWindowDimensions().fontScale
  const scroller = useRef<ComponentRef<typeof ScrollView>>(null)
  /** Where the wheel was last sent or seen. */
  const row = useRef(0)
  const isTurning = useRef(false)
  /** Steps that follow each other faster than the owner draws add up. */
  const latest = useRef(selected)
  const pause = useRef<ReturnType<typeof setTimeout>>(undefined)
  const isGliding = useRef(false)
  // A browser still reports the end of a wheel that has gone, and at its very top.
  const isThere = useRef(false)
  useEffect(() => {
    isThere.current = true
    return () => {
      isThere.current = false
      clearTimeout(pause.current)
    }
  }, [])

  const selectedRow = values.indexOf(selected)
  useLayoutEffect(() => {
    // The owner may draw later than the wheel turns.
    if (isTurning.current) return
    latest.current = selected
    if (selectedRow < 0 || selectedRow === row.current) return
    // A wheel that was only just drawn can't be scrolled yet.
    const jump = setTimeout(() => {
      row.current = selectedRow
      scroller.current?.scrollTo({y: selectedRow * ROW_HEIGHT, animated: false})
    })
    return () => clearTimeout(jump)
  }, [selected, selectedRow])

  const choose = (wanted: number) => {
    row.current = Math.max(0, Math.min(values.length - 1, wanted))
    const value = values[row.current]
    if (value === undefined || value === latest.current) return
    latest.current = value
    onChange(value)
  }
  const rest = () => {
    isTurning.current = false
    onRest?.()
  }
  const moveTo = (wanted: number) => {
    clearTimeout(pause.current)
    choose(wanted)
    scroller.current?.scrollTo({y: row.current * ROW_HEIGHT, animated: true})
    rest()
  }
  /** To a row that was named: where a slow device pauses on the way there is nobody's choice. */
  const glideTo = (wanted: number) => {
    const before = row.current
    moveTo(wanted)
    isGliding.current = row.current !== before
  }
  const settle = useLatestCallback((offset: number) => {
    if (!isThere.current) return
    const wasGliding = isGliding.current
    isGliding.current = false
    // Also the wheel's own way to a row ends here, and must not choose that row a second time.
    if (Math.abs(offset - row.current * ROW_HEIGHT) < 1) return rest()
    if (wasGliding) scroller.current?.scrollTo({y: row.current * ROW_HEIGHT, animated: false})
    else moveTo(Math.round(offset / ROW_HEIGHT))
  })
  const settleNow = ({nativeEvent}: ScrollEvent) => settle(nativeEvent.contentOffset.y)
  const follow = ({nativeEvent}: ScrollEvent) => {
    const {y} = nativeEvent.contentOffset
    clearTimeout(pause.current)
    pause.current = setTimeout(settle, SETTLE_MS, y)
    const passing = Math.round(y / ROW_HEIGHT)
    if (!isThere.current || isGliding.current || passing === row.current) return
    isTurning.current = true
    choose(passing)
  }
  const step = useLatestCallback((direction: 1 | -1) =>
    glideTo(Math.max(0, values.indexOf(latest.current)) + direction),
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
        // The wheel as a whole takes the keyboard's focus.
        tabIndex={-1}
        nestedScrollEnabled
        showsVerticalScrollIndicator={false}
        // An interval would be cut to whole pixels, and the wheel would stop beside its rows.
        snapToOffsets={values.map((_value, at) => at * ROW_HEIGHT)}
        decelerationRate="fast"
        scrollEventThrottle={16}
        onScroll={follow}
        onScrollBeginDrag={() => {
          isGliding.current = false
        }}
        onScrollEndDrag={event => {
          // A flick isn't over yet.
          if (!event.nativeEvent.velocity?.y) settleNow(event)
        }}
        onMomentumScrollEnd={settleNow}
        style={styles.scroller}
        contentContainerStyle={styles.rows}
      >
        {values.map((value, at) => (
          <Text
            key={value}
            onPress={() => glideTo(at)}
            style={[themed.value, {lineHeight}, value === selected && themed.valueSelected]}
          >
            {twoDigits(value)}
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
    // At its end the wheel would go on with the picker around it.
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
