import {StyleSheet, View} from 'react-native'
import {useColors} from '@/ui/theme/ThemeProvider'
import {recordKindStyles} from './recordKindStyles'

interface RecordKindIconProps {
  kind: keyof typeof recordKindStyles
  size?: number
}

/** The coloured icon of a kind of record. */
export function RecordKindIcon({kind, size = 36}: RecordKindIconProps) {
  const colors = useColors()
  const {icon: Icon, tone, well} = recordKindStyles[kind]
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
