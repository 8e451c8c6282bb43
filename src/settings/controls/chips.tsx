/*
 * Draws the rounded chips of the settings: options that can be selected and a button that shows a
 * value. They share one style sheet and hold no state, so the parent passes the selection in and
 * works out the new one after a press.
 */
import {Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

interface OptionChipProps {
  label: string
  selected: boolean
  /** Set if several chips can be selected at once. */
  isMultiple?: boolean
  /**
   * Gets no argument, so the parent has to bind the chip's option in the callback.
   */
  onPress: () => void
}

export function OptionChip({label, selected, isMultiple = false, onPress}: OptionChipProps) {
  const styles = useThemedStyles(chipStyles)
  // The touch area grows by 4 above and below, from 36 to 44 high. It doesn't grow sideways, where
  // it could overlap a neighboring chip.
  return (
    <Pressable
      role={isMultiple ? 'checkbox' : 'radio'}
      aria-checked={selected}
      hitSlop={{top: 4, bottom: 4}}
      onPress={onPress}
      style={({pressed}) => [
        styles.option,
        isMultiple && styles.day,
        selected && styles.selected,
        pressed && styles.pressed,
      ]}
    >
      <Text style={[styles.label, selected && styles.selectedLabel]}>{label}</Text>
    </Pressable>
  )
}

/** Chip for a weekday. */
export const DayChip = (props: Omit<OptionChipProps, 'isMultiple'>) => (
  <OptionChip {...props} isMultiple />
)

/** Shows a value and opens its editor when pressed. */
export function Chip({label, onPress}: {label: string; onPress: () => void}) {
  const styles = useThemedStyles(chipStyles)
  // With 8 added on both sides, the 28 high chip can be pressed over a height of 44.
  return (
    <Pressable
      role="button"
      hitSlop={8}
      onPress={onPress}
      style={({pressed}) => [styles.chip, pressed && styles.pressed]}
    >
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  )
}

/**
 * `day` follows `option` in the style array, so its padding of 8 replaces 13, and the minimum
 * width keeps chips with short labels equally wide.
 */
const chipStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    option: {
      minHeight: 36,
      paddingHorizontal: 13,
      alignItems: 'center',
      justifyContent: 'center',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.round,
      backgroundColor: colors.cream,
    },
    day: {minWidth: 44, paddingHorizontal: 8},
    selected: {borderColor: colors.ink, backgroundColor: colors.selectedFill},
    pressed: {opacity: 0.72},
    chip: {
      minHeight: 28,
      paddingHorizontal: 10,
      justifyContent: 'center',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.round,
      backgroundColor: colors.cream,
    },
    label: {fontSize: 13, lineHeight: 17, fontWeight: '500', color: colors.muted},
    selectedLabel: {color: colors.selectedInk},
  })
