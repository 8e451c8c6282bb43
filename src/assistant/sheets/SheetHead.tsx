import type {LucideIcon} from 'lucide-react-native'
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SheetHeadProps {
  icon: LucideIcon
  title: string
  subtitle: string
}

export function SheetHead({icon: Icon, title, subtitle}: SheetHeadProps) {
  const themed = useThemedStyles(headStyles)
  const colors = useColors()
  return (
    <View style={styles.head}>
      <View style={themed.tile}>
        <Icon size={20} color={colors.ink} />
      </View>
      <View style={styles.words}>
        <Text accessibilityRole="header" style={themed.title}>
          {title}
        </Text>
        <Text style={themed.subtitle}>{subtitle}</Text>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  head: {flexDirection: 'row', alignItems: 'center', gap: 12, paddingBottom: 14},
  words: {flex: 1, minWidth: 0, gap: 1},
})

const headStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    tile: {
      width: 42,
      height: 42,
      borderRadius: 13,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    title: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    subtitle: {fontSize: 13, lineHeight: 18, color: colors.muted},
  })
