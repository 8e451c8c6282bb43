import type {LucideIcon} from 'lucide-react-native'
import {StyleSheet, View} from 'react-native'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors} from '@/ui/theme/ThemeProvider'

export interface RecordKindStyle {
  icon: LucideIcon
  tone: keyof ThemePalette
  well: keyof ThemePalette
}

/** The coloured icon of a kind of record. */
export function RecordKindIcon({look, size = 36}: {look: RecordKindStyle; size?: number}) {
  const colors = useColors()
  const {icon: Icon, tone, well} = look
  return (
    <View
      style={[
        styles.well,
        {width: size, height: size, borderRadius: size / 3, backgroundColor: colors[well]},
      ]}
    >
      <Icon size={size / 2} strokeWidth={2} color={colors[tone]} />
    </View>
  )
}

const styles = StyleSheet.create({
  well: {flexShrink: 0, alignItems: 'center', justifyContent: 'center'},
})
