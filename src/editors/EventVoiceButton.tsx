import Mic from 'lucide-react-native/icons/mic'
import {
  ActivityIndicator,
  Pressable,
  type StyleProp,
  StyleSheet,
  View,
  type ViewStyle,
} from 'react-native'
import Animated, {
  Easing,
  Extrapolation,
  interpolate,
  type SharedValue,
  useAnimatedStyle,
  withTiming,
} from 'react-native-reanimated'
import {useLoop} from '@/ui/loaders/useLoop'
import {useReduceMotion} from '@/ui/loaders/useReduceMotion'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

type VoiceButtonStatus = 'idle' | 'connecting' | 'recording' | 'processing'

export interface EventVoiceButtonProps {
  status: VoiceButtonStatus
  /** Volume levels from 0 to 1, the newest last. */
  bars: readonly number[]
  /** Accessibility label. */
  label: string
  disabled?: boolean
  /** "inline" is the style for a button inside a text field. */
  variant?: 'default' | 'inline'
  onPress: () => void
  style?: StyleProp<ViewStyle>
  testID?: string
}

/** A voice button that shows the state of a voice session. The parent starts and stops the session. */
export function EventVoiceButton({
  status,
  bars,
  label,
  disabled = false,
  variant = 'default',
  onPress,
  style,
  testID,
}: EventVoiceButtonProps) {
  const themed = useThemedStyles(buttonStyles)
  const colors = useColors()
  const inline = variant === 'inline'
  const active = status !== 'idle'
  const color = inline ? colors.amber : colors.surface
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-busy={status === 'connecting' || status === 'processing'}
      disabled={disabled}
      hitSlop={inline ? 5 : 0}
      onPress={onPress}
      testID={testID}
      style={({pressed}) => [
        styles.button,
        inline ? styles.inline : themed.standing,
        active && (inline ? themed.inlineActive : themed.standingActive),
        disabled && styles.disabled,
        pressed && styles.pressed,
        style,
      ]}
    >
      {status === 'connecting' ? (
        <ActivityIndicator size="small" color={color} />
      ) : status === 'recording' ? (
        <View style={styles.bars}>
          {bars.slice(-5).map((level, place) => (
            // Bars are keyed by position, so that each animates from its old level to the new one.
            // oxlint-disable-next-line react/no-array-index-key
            <Bar key={place} level={level} color={color} />
          ))}
        </View>
      ) : (
        <View style={status === 'processing' && styles.dimmed}>
          <Mic size={inline ? 18 : 20} color={color} />
        </View>
      )}
      {status === 'processing' && <Dots color={color} />}
    </Pressable>
  )
}

function Bar({level, color}: {level: number; color: string}) {
  const height = Math.max(4, level * 24)
  const grown = useAnimatedStyle(() => ({height: withTiming(height, {duration: 80})}))
  return <Animated.View style={[styles.bar, {backgroundColor: color}, grown]} />
}

const FLASH_MS = 260
const DELAY_MS = 140
const CYCLE = {from: 0, to: 800, duration: 800, easing: Easing.linear}

/** Three dots that light up one after the other. */
function Dots({color}: {color: string}) {
  const time = useLoop(useReduceMotion(), CYCLE)
  return (
    <View style={styles.dots}>
      {[0, 1, 2].map(place => (
        <Dot key={place} time={time} start={place * DELAY_MS} color={color} />
      ))}
    </View>
  )
}

function Dot({time, start, color}: {time: SharedValue<number>; start: number; color: string}) {
  const lit = useAnimatedStyle(() => ({
    opacity: interpolate(
      time.get(),
      [start, start + FLASH_MS, start + 2 * FLASH_MS],
      [0.25, 1, 0.25],
      Extrapolation.CLAMP,
    ),
  }))
  return <Animated.View style={[styles.dot, {backgroundColor: color}, lit]} />
}

const styles = StyleSheet.create({
  button: {
    width: 44,
    height: 44,
    borderRadius: 14,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  inline: {width: 34, height: 34, borderRadius: 10, borderColor: 'transparent'},
  disabled: {opacity: 0.7},
  pressed: {opacity: 0.78},
  dimmed: {opacity: 0.45},
  bars: {flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 2},
  bar: {width: 2, borderRadius: 1},
  dots: {position: 'absolute', bottom: 8, flexDirection: 'row', gap: 2},
  dot: {width: 4, height: 4, borderRadius: 2},
})

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    standing: {
      borderColor: colors.border,
      backgroundColor: colors.ink,
      boxShadow: '0 2px 6px rgba(17, 24, 39, 0.12)',
    },
    standingActive: {borderColor: colors.ink, boxShadow: '0 3px 9px rgba(17, 24, 39, 0.2)'},
    inlineActive: {borderColor: colors.amber, backgroundColor: colors.amberSoft},
  })
