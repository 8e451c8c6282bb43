import type {ReactNode} from 'react'
import {type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import {Text} from '@/ui/Text'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SettingsGroupProps {
  title: string
  children: ReactNode
  /** Makes the group a radio group. */
  isChoice?: boolean
  style?: StyleProp<ViewStyle>
}

export function SettingsGroup({title, children, isChoice = false, style}: SettingsGroupProps) {
  const styles = useThemedStyles(groupStyles)
  return (
    <View
      {...(isChoice && {accessibilityRole: 'radiogroup', accessibilityLabel: title})}
      style={[styles.group, style]}
    >
      <Text accessibilityRole="header" aria-level={2} style={styles.title}>
        {title}
      </Text>
      <View style={styles.card}>
        <View style={styles.rows}>{children}</View>
      </View>
    </View>
  )
}

const groupStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    group: {gap: 8},
    title: {paddingHorizontal: 4, fontSize: 15, fontWeight: '700', color: colors.ink},
    card: {
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.lg,
      backgroundColor: colors.surface,
      ...shadow,
    },
    rows: {
      // `overflow: 'hidden'` would also clip the shadow, so the card around it has the shadow.
      overflow: 'hidden',
      borderRadius: radii.lg - 1,
      // Moves the last row's separator onto the card's border.
      marginBottom: -StyleSheet.hairlineWidth,
    },
  })
