import type {LucideIcon} from 'lucide-react-native'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SettingsInfoProps {
  text: string
  icon?: LucideIcon
  /** Shows a spinner instead of the icon. */
  isBusy?: boolean
  tone?: 'default' | 'success' | 'danger'
}

/** Line of text inside a group or above a panel. */
export function SettingsInfo({
  text,
  icon: Icon,
  isBusy = false,
  tone = 'default',
}: SettingsInfoProps) {
  const styles = useThemedStyles(infoStyles)
  const colors = useColors()
  return (
    <View style={styles.line}>
      {isBusy && <ActivityIndicator size="small" color={colors.muted} />}
      {Icon && <Icon size={16} strokeWidth={1.8} color={colors.muted} />}
      <Text
        // Screen readers announce changes of a status text; a line with an icon is a permanent
        // hint.
        accessibilityLiveRegion={Icon ? 'none' : 'polite'}
        style={[
          styles.text,
          tone === 'success' && styles.success,
          tone === 'danger' && styles.danger,
        ]}
      >
        {text}
      </Text>
    </View>
  )
}

const infoStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderBottomColor: colors.border,
      backgroundColor: colors.cream,
    },
    text: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.muted},
    success: {color: colors.green},
    danger: {color: colors.rose},
  })
