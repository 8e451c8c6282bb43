import {type ComponentProps, type ComponentRef, useEffect, useRef} from 'react'
import {StyleSheet} from 'react-native'
import {TextInput} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

/** Text field of a dialog; the placeholder is also its accessibility label. */
export function DialogField({
  style,
  autoFocus = false,
  ...input
}: ComponentProps<typeof TextInput>) {
  const styles = useThemedStyles(fieldStyles)
  const {faint} = useColors()
  const field = useRef<ComponentRef<typeof TextInput>>(null)
  // Focuses one frame later, because the dialog first saves the focused element to restore it on
  // close.
  useEffect(() => {
    if (!autoFocus) return
    const frame = requestAnimationFrame(() => field.current?.focus())
    return () => cancelAnimationFrame(frame)
  }, [autoFocus])
  return (
    <TextInput
      {...input}
      ref={field}
      accessibilityLabel={input.placeholder}
      autoCorrect={false}
      placeholderTextColor={faint}
      style={[styles.field, style]}
    />
  )
}

const fieldStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    field: {
      marginTop: 12,
      minHeight: 46,
      paddingHorizontal: 13,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.md,
      backgroundColor: colors.surface,
      fontSize: 15,
      color: colors.ink,
    },
  })
