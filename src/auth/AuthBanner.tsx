import {StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {Card} from '@/ui/kit/Card'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useAuth} from './AuthProvider'

/** Asks signed-out users to sign in, on screens that also work without an account. */
export function AuthBanner() {
  const {t} = useTranslation()
  const styles = useThemedStyles(bannerStyles)
  const {isAuthenticated, startLogin} = useAuth()
  if (isAuthenticated) return null
  return (
    <Card style={styles.banner}>
      <View style={styles.words}>
        <Text style={styles.title}>{t('authBanner.title')}</Text>
        <Text style={styles.text}>{t('authBanner.text')}</Text>
      </View>
      <PrimaryButton small label={t('common.signIn')} onPress={() => startLogin()} />
    </Card>
  )
}

const bannerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    banner: {flexDirection: 'row', alignItems: 'center', gap: 12, backgroundColor: colors.cream},
    words: {flex: 1},
    title: {marginBottom: 3, fontSize: 14, fontWeight: '600', color: colors.ink},
    text: {fontSize: 12, lineHeight: 16, fontWeight: '500', color: colors.muted},
  })
