import {StyleSheet, View} from 'react-native'
import {localizedCopy} from '@/i18n/localizedCopy'
import {Text} from './Text'
import {useColors} from './theme/ThemeProvider'

const copy = localizedCopy({
  ru: {title: 'Этот раздел скоро появится'},
  en: {title: 'This section is on its way'},
  es: {title: 'Esta sección llegará pronto'},
})

/** Stands where a section's screen will be, so that its address already leads somewhere. */
export function UnbuiltScreen() {
  const colors = useColors()
  return (
    <View style={[styles.screen, {backgroundColor: colors.background}]}>
      <Text style={[styles.title, {color: colors.muted}]}>{copy.title}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 24,
    paddingBottom: 120,
  },
  title: {fontSize: 16, lineHeight: 22, textAlign: 'center'},
})
