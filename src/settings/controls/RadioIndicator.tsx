import {View} from 'react-native'
import {useColors} from '@/ui/theme/ThemeProvider'

/** Radio button circle. Not pressable; the row or option around it is. */
export function RadioIndicator({selected}: {selected: boolean}) {
  const colors = useColors()
  return (
    <View
      style={{
        width: 15,
        height: 15,
        borderRadius: 8,
        borderWidth: 1.5,
        borderColor: selected ? colors.amber : colors.faint,
        alignItems: 'center',
        justifyContent: 'center',
      }}
    >
      {selected && (
        <View style={{width: 7, height: 7, borderRadius: 4, backgroundColor: colors.amber}} />
      )}
    </View>
  )
}
