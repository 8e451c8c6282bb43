import {cloneElement, type ComponentRef, isValidElement, type ReactNode, useRef} from 'react'
import {
  type AccessibilityRole,
  type AccessibilityState,
  Pressable,
  StyleSheet,
  useWindowDimensions,
  type View,
  type ViewStyle,
} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'

/** The control next to which a picker opens. */
export type PickerControl = ComponentRef<typeof View> | null

export const CHIP_HEIGHT = 36

interface ChipColors {
  /** Colour of the text, and of a task chip's border unless `borderColor` is set. */
  color?: string
  backgroundColor?: string
  borderColor?: string
}

interface ChipButtonProps extends ChipColors {
  /** The editor that shows the chip. Task and event chips look different. */
  editor: 'task' | 'event'
  icon?: ReactNode
  iconColor?: string
  label: string
  /** Defaults to `label`. */
  accessibilityLabel?: string
  accessibilityRole?: AccessibilityRole
  accessibilityState?: AccessibilityState
  accessibilityHint?: string
  /** Whether the chip's field has a value, which is then highlighted. */
  filled?: boolean
  maxWidth?: number
  disabled?: boolean
  /** Called with the chip's view, next to which the picker can open. */
  onPress: (chip: PickerControl) => void
}

function getTaskChipLook(
  {color, backgroundColor, borderColor}: ChipColors,
  filled: boolean,
  colors: ThemePalette,
): ViewStyle {
  if (color || backgroundColor || borderColor)
    return {backgroundColor: backgroundColor ?? 'transparent', borderColor: borderColor ?? color}
  return filled
    ? {backgroundColor: colors.cream, borderColor: colors.creamStrong}
    : {backgroundColor: colors.surface}
}

const getEventChipLook = (
  {backgroundColor, borderColor}: ChipColors,
  filled: boolean,
  colors: ThemePalette,
): ViewStyle => ({
  backgroundColor: backgroundColor ?? (filled ? colors.cream : colors.surface),
  borderColor: borderColor ?? colors.border,
  ...(filled && {boxShadow: '0 1px 3px rgba(17, 24, 39, 0.1)'}),
})

interface IconLook {
  color?: string
  style?: ViewStyle
}

/** A chip that shows one field of an editor. Pressing it opens the field's picker. */
export function ChipButton({
  editor,
  icon,
  iconColor,
  label,
  filled = false,
  maxWidth,
  color,
  backgroundColor,
  borderColor,
  accessibilityState,
  onPress,
  ...rest
}: ChipButtonProps) {
  const themed = useThemedStyles(chipStyles)
  const colors = useColors()
  const chip = useRef<PickerControl>(null)
  const {fontScale} = useWindowDimensions()
  const isLarge = useLargeText()
  const isTask = editor === 'task'
  const getLook = isTask ? getTaskChipLook : getEventChipLook
  return (
    <Pressable
      ref={chip}
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={{top: 4, bottom: 4}}
      {...rest}
      aria-checked={accessibilityState?.checked}
      onPress={() => onPress(chip.current)}
      // A disabled chip isn't dimmed, because its value still has to be readable.
      style={({pressed}) => [
        themed.chip,
        // With large text, the chip shows its whole label, and the row scrolls.
        {maxWidth: isLarge ? undefined : maxWidth && maxWidth * fontScale},
        getLook({color, backgroundColor, borderColor}, filled, colors),
        pressed && styles.pressed,
      ]}
    >
      {isValidElement<IconLook>(icon)
        ? cloneElement(icon, {
            color: iconColor ?? (isTask ? colors.muted : colors.text),
            style: styles.icon,
          })
        : icon}
      <Text numberOfLines={1} style={[styles.label, {color: color ?? colors.text}]}>
        {label}
      </Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  pressed: {opacity: 0.78},
  // Without this, a long label shrinks the icon in browsers.
  icon: {flexShrink: 0},
  label: {flexShrink: 1, fontSize: 13, fontWeight: '500'},
})

const chipStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chip: {
      height: CHIP_HEIGHT,
      paddingHorizontal: 12,
      borderRadius: CHIP_HEIGHT / 2,
      borderWidth: 1,
      borderColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
    },
  })
