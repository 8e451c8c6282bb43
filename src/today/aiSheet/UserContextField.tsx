import type {LucideIcon} from 'lucide-react-native'
import {StyleSheet, View} from 'react-native'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AiSheetChip} from './AiSheetChip'

interface UserContextFieldProps {
  heading: string
  placeholder: string
  value: string
  onChangeText: (text: string) => void
  /** Suggestions that are appended to the text when pressed. */
  chips: readonly {label: string; icon?: LucideIcon}[]
  onAddWish: (wish: string) => void
}

/** Text input for what the AI should consider, with suggestion chips. */
export function UserContextField({
  heading,
  placeholder,
  value,
  onChangeText,
  chips,
  onAddWish,
}: UserContextFieldProps) {
  const themed = useThemedStyles(fieldStyles)
  const colors = useColors()
  return (
    <View style={styles.field}>
      <Text accessibilityRole="header" style={themed.heading}>
        {heading}
      </Text>
      <BottomSheetTextInput
        accessibilityLabel={heading}
        multiline
        value={value}
        onChangeText={onChangeText}
        placeholder={placeholder}
        placeholderTextColor={colors.faint}
        style={[themed.input, AUTO_GROW_INPUT_STYLE]}
      />
      <View style={styles.chips}>
        {chips.map(({label, icon}) => (
          <AiSheetChip key={label} label={label} icon={icon} onPress={() => onAddWish(label)} />
        ))}
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  field: {gap: 10},
  chips: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
})

const fieldStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    input: {
      minHeight: 88,
      paddingHorizontal: 13,
      paddingTop: 12,
      paddingBottom: 12,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      fontSize: 15,
      lineHeight: 21,
      textAlignVertical: 'top',
      color: colors.ink,
    },
  })
