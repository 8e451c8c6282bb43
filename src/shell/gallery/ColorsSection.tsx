/*
 * Draws a labelled swatch for each entry of the current theme's colours, so a role added to the
 * theme appears here by itself.
 */
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

export function ColorsSection() {
  const colors = useColors()
  return (
    <View style={styles.grid}>
      {Object.entries(colors).map(([role, color]) => (
        <View key={role} style={styles.role}>
          <View style={[styles.sample, {backgroundColor: color, borderColor: colors.border}]} />
          <Text style={[styles.name, {color: colors.text}]}>{role}</Text>
        </View>
      ))}
    </View>
  )
}

/**
 * The border keeps a swatch visible when its colour equals the background behind it.
 */
const styles = StyleSheet.create({
  grid: {flexDirection: 'row', flexWrap: 'wrap', gap: 10},
  role: {width: 92},
  sample: {height: 40, borderRadius: 10, borderWidth: 1},
  name: {marginTop: 4, fontSize: 11},
})
