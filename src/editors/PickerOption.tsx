/*
 * Renders one pressable option whose colours and announced state both follow `chosen`. It keeps no
 * selection of its own: a press only runs the `onPress` passed through with the other press props,
 * and the look changes once the caller passes a new `chosen`. Without a `width`, the option takes
 * a share of its row; with one, it stays that wide and its label's font scaling is capped.
 */
import {Pressable, type PressableProps, StyleSheet} from 'react-native'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {PICKER_MAX_FONT_SCALE} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'

interface PickerOptionProps extends Pick<PressableProps, 'disabled' | 'hitSlop' | 'onPress'> {
  label: string
  chosen: boolean
  /** "checkbox" if several options can be selected. */
  role?: 'button' | 'checkbox'
  /**
   * Fixed even with large text, so the label stays on one line and is cut off instead of wrapping.
   */
  height: number
  /** By default, all options share the row's width equally. */
  width?: number
  fontSize?: number
}

/** A preset option in a picker. */
export function PickerOption({
  label,
  chosen,
  role = 'button',
  height,
  width,
  fontSize = 12,
  disabled,
  ...press
}: PickerOptionProps) {
  const themed = useThemedStyles(optionStyles)
  // Matters only without a `width`: the basis changes from 0 to auto, so options start at their
  // content's width and share just the space that remains.
  const isLarge = useLargeText()
  return (
    <Pressable
      {...press}
      accessibilityRole={role}
      {...(role === 'checkbox' ? {'aria-checked': chosen} : selectedButtonProps(chosen))}
      disabled={disabled}
      style={({pressed}) => [
        themed.option,
        width === undefined ? [styles.share, isLarge && styles.largeShare] : {width},
        {height},
        chosen && themed.chosen,
        pressed && styles.pressed,
        disabled && styles.disabled,
      ]}
    >
      <Text
        numberOfLines={1}
        maxFontSizeMultiplier={width === undefined ? undefined : PICKER_MAX_FONT_SCALE}
        style={[themed.label, {fontSize}, chosen && themed.chosenLabel]}
      >
        {label}
      </Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  share: {flexGrow: 1, flexShrink: 1, flexBasis: 0, minWidth: 0},
  // With equal widths, the longest word would be truncated.
  largeShare: {flexBasis: 'auto'},
  pressed: {opacity: 0.7},
  disabled: {opacity: 0.48},
})

const optionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    option: {
      paddingHorizontal: 2,
      borderRadius: 10,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    chosen: {backgroundColor: colors.selectedFill},
    label: {fontWeight: '500', color: colors.text},
    chosenLabel: {color: colors.selectedInk},
  })
