import {cloneElement, isValidElement, type ReactNode} from 'react'
import {Pressable, type PressableProps, StyleSheet, type ViewStyle} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

interface FieldChipProps extends Omit<PressableProps, 'children' | 'style'> {
  icon?: ReactNode
  iconColor: string
  label: string
  labelColor: string
  maxWidth?: number
  /** Fill and border. */
  look: ViewStyle
}

/** The pill that shows one field of an editor; a press opens the field's picker. */
export function FieldChip({
  icon,
  iconColor,
  label,
  labelColor,
  maxWidth,
  look,
  ...rest
}: FieldChipProps) {
  const themed = useThemedStyles(chipStyles)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      hitSlop={{top: 4, bottom: 4}}
      {...rest}
      // What can't be changed here still has to be read: a disabled chip keeps its look.
      style={({pressed}) => [themed.chip, {maxWidth}, look, pressed && styles.pressed]}
    >
      {isValidElement<{color?: string}>(icon) ? cloneElement(icon, {color: iconColor}) : icon}
      <Text numberOfLines={1} style={[styles.label, {color: labelColor}]}>
        {label}
      </Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  pressed: {opacity: 0.78},
  label: {flexShrink: 1, fontSize: 13, fontWeight: '500'},
})

const chipStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chip: {
      height: 36,
      paddingHorizontal: 12,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
    },
  })
