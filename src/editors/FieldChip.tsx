import {cloneElement, type ComponentRef, isValidElement, type ReactNode, useRef} from 'react'
import {
  Pressable,
  type PressableProps,
  StyleSheet,
  useWindowDimensions,
  type View,
  type ViewStyle,
} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'

/** The control next to which a picker opens. */
export type PickerControl = ComponentRef<typeof View> | null

export const CHIP_HEIGHT = 36

interface FieldChipProps extends Omit<PressableProps, 'children' | 'style' | 'onPress'> {
  icon?: ReactNode
  iconColor: string
  label: string
  labelColor: string
  maxWidth?: number
  /** Background and border. */
  look: ViewStyle
  /** Called with the chip's view, next to which the picker can open. */
  onPress: (chip: PickerControl) => void
}

interface IconLook {
  color?: string
  style?: ViewStyle
}

/** A chip that shows one field of an editor. Pressing it opens the field's picker. */
export function FieldChip({
  icon,
  iconColor,
  label,
  labelColor,
  maxWidth,
  look,
  onPress,
  ...rest
}: FieldChipProps) {
  const themed = useThemedStyles(chipStyles)
  const chip = useRef<PickerControl>(null)
  const {fontScale} = useWindowDimensions()
  const isLarge = useLargeText()
  return (
    <Pressable
      ref={chip}
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={{top: 4, bottom: 4}}
      {...rest}
      onPress={() => onPress(chip.current)}
      // A disabled chip isn't dimmed, because its value still has to be readable.
      style={({pressed}) => [
        themed.chip,
        // With large text, the chip shows its whole label, and the row scrolls.
        {maxWidth: isLarge ? undefined : maxWidth && maxWidth * fontScale},
        look,
        pressed && styles.pressed,
      ]}
    >
      {isValidElement<IconLook>(icon)
        ? cloneElement(icon, {color: iconColor, style: styles.icon})
        : icon}
      <Text numberOfLines={1} style={[styles.label, {color: labelColor}]}>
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
