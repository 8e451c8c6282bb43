/*
 * Draws a switch from two plain views and keeps no state of its own. A press hands the opposite of
 * the current `value` to the parent, which decides whether to render the new one.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SwitchLikeControlProps {
  value: boolean
  /** Controlled component: the switch moves only when `value` changes. */
  onChange: (value: boolean) => void
  disabled?: boolean
  /**
   * The switch contains no text, so without this label a screen reader has no name for it.
   */
  accessibilityLabel?: string
}

export function SwitchLikeControl({
  value,
  onChange,
  disabled = false,
  accessibilityLabel,
}: SwitchLikeControlProps) {
  const styles = useThemedStyles(switchStyles)
  return (
    <Pressable
      accessibilityRole="switch"
      accessibilityLabel={accessibilityLabel}
      aria-checked={value}
      disabled={disabled}
      hitSlop={10}
      onPress={() => onChange(!value)}
      style={[styles.track, value && styles.trackOn, disabled && styles.disabled]}
    >
      <View style={[styles.thumb, value && styles.thumbOn]} />
    </Pressable>
  )
}

/**
 * The sizes depend on each other: the 46 wide track minus 3 of padding on both sides leaves 40, so
 * the 20 wide thumb can move by 20.
 */
const switchStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    track: {
      width: 46,
      height: 26,
      padding: 3,
      borderRadius: 13,
      backgroundColor: colors.creamStrong,
    },
    trackOn: {backgroundColor: colors.amber},
    thumb: {width: 20, height: 20, borderRadius: 10, backgroundColor: colors.surface},
    thumbOn: {transform: [{translateX: 20}]},
    disabled: {opacity: 0.45},
  })
