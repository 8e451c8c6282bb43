import {useRouter, useSegments} from 'expo-router'
import {StyleSheet, View} from 'react-native'
import {localizedCopy} from '@/i18n/localizedCopy'
import {PrimaryButton} from './kit/PrimaryButton'
import {Text} from './Text'
import {useColors} from './theme/ThemeProvider'

const copy = localizedCopy({
  ru: {title: 'Этот раздел скоро появится', back: 'Назад'},
  en: {title: 'This section is on its way', back: 'Back'},
  es: {title: 'Esta sección llegará pronto', back: 'Volver'},
})

/** Stands where a section's screen will be, so that its address already leads somewhere. */
export function UnbuiltScreen() {
  const colors = useColors()
  const router = useRouter()
  const hasTabBar = useSegments()[0] === '(tabs)'
  const leave = () => (router.canGoBack() ? router.back() : router.replace('/'))
  return (
    <View style={[styles.screen, {backgroundColor: colors.background}]}>
      <Text style={[styles.title, {color: colors.muted}]}>{copy.title}</Text>
      {!hasTabBar && <PrimaryButton small variant="outline" label={copy.back} onPress={leave} />}
    </View>
  )
}

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 16,
    padding: 24,
    paddingBottom: 120,
  },
  title: {fontSize: 16, lineHeight: 22, textAlign: 'center'},
})
