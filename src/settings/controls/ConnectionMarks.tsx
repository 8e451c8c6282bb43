import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {settingsCopy} from '../copy'
import {RadioIndicator} from './RadioIndicator'

/** Connection status at the end of a row. Not pressable; the row is. */

export function StatusRadioIndicator({connected}: {connected: boolean}) {
  const colors = useColors()
  const {status} = settingsCopy
  return (
    <View style={styles.status}>
      <RadioIndicator selected={connected} />
      <Text style={[styles.label, {color: connected ? colors.green : colors.muted}]}>
        {connected ? status.connected : status.notConnected}
      </Text>
    </View>
  )
}

export function SignInConnectionControl({connected}: {connected: boolean}) {
  const colors = useColors()
  if (connected) {
    return (
      <Text style={[styles.label, {color: colors.green}]}>{settingsCopy.status.connected}</Text>
    )
  }
  return (
    <View style={[styles.box, {borderColor: colors.border, backgroundColor: colors.cream}]}>
      <Text style={[styles.label, {color: colors.ink}]}>{settingsCopy.signIn.connect}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  status: {flexDirection: 'row', alignItems: 'center', gap: 7},
  label: {fontSize: 13, lineHeight: 17, fontWeight: '500'},
  box: {
    height: 34,
    paddingHorizontal: 12,
    justifyContent: 'center',
    borderWidth: 1,
    borderRadius: 11,
  },
})
