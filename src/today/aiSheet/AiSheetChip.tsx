import type {LucideIcon} from 'lucide-react-native'
import {Pressable, StyleSheet} from 'react-native'
import {TruncatedText} from '@/ui/TruncatedText'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface AiSheetChipProps {
  label: string
  icon?: LucideIcon
  /** Set when the chip is one of several options; undefined for a plain button. */
  active?: boolean
  /** Label color while active. */
  color?: string
  onPress: () => void
}

export function AiSheetChip({label, icon: Icon, active, color, onPress}: AiSheetChipProps) {
  const themed = useThemedStyles(chipStyles)
  const colors = useColors()
  return (
    <Pressable
      role={active === undefined ? 'button' : 'radio'}
      aria-checked={active}
      hitSlop={{top: 4, bottom: 4}}
      onPress={onPress}
      style={({pressed}) => [themed.chip, active && themed.active, pressed && {opacity: 0.72}]}
    >
      {Icon && <Icon size={14} color={colors.muted} />}
      <TruncatedText
        numberOfLines={1}
        style={[themed.label, active && {color: color ?? colors.ink, fontWeight: '600'}]}
      >
        {label}
      </TruncatedText>
    </Pressable>
  )
}

const chipStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chip: {
      maxWidth: '100%',
      minHeight: 36,
      paddingHorizontal: 12,
      paddingVertical: 4,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
    },
    active: {borderColor: colors.amber, backgroundColor: colors.amberSoft},
    label: {flexShrink: 1, fontSize: 13, lineHeight: 18, color: colors.muted},
  })
