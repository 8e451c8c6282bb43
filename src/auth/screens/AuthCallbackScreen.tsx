import {useRouter} from 'expo-router'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {systemCopy} from '@/i18n/systemCopy'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useAuth} from '../AuthProvider'

/** Shown while the session completes a provider sign-in. The session then redirects. */
export function AuthCallbackScreen() {
  const {lastAuthError} = useAuth()
  const router = useRouter()
  const colors = useColors()
  const styles = useThemedStyles(screenStyles)
  const {finishing, failed} = systemCopy.authCallback
  return (
    <SafeAreaView style={styles.screen}>
      <ActivityIndicator size="large" color={colors.muted} />
      <View accessibilityLiveRegion="polite" style={styles.outcome}>
        <Text role="heading" style={styles.title}>
          {lastAuthError ? failed : finishing}
        </Text>
        {/* Hidden if the error only repeats the title. */}
        {lastAuthError && lastAuthError !== failed ? (
          <Text style={styles.error}>{lastAuthError}</Text>
        ) : null}
      </View>
      {lastAuthError ? (
        <Pressable role="link" hitSlop={12} onPress={() => router.replace('/auth')}>
          <Text style={styles.link}>{systemCopy.verifyEmail.backToLogin}</Text>
        </Pressable>
      ) : null}
    </SafeAreaView>
  )
}

const screenStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: {
      flex: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: 14,
      padding: 24,
      backgroundColor: colors.background,
    },
    outcome: {alignItems: 'center', gap: 14},
    title: {
      marginTop: 6,
      fontSize: 20,
      lineHeight: 26,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    error: {maxWidth: 400, fontSize: 15, lineHeight: 21, textAlign: 'center', color: colors.rose},
    link: {fontSize: 15, fontWeight: '600', color: colors.ink, textDecorationLine: 'underline'},
  })
