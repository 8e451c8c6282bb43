import {StyleSheet, View} from 'react-native'
import {AuthBanner} from '@/auth/AuthBanner'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Screen} from '@/ui/kit/Screen'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from './aiScreenCopy'

/** Stands in for the tab until the user lets the AI read what they write. */
export function AiConsentDisabledScreen({onEnable}: {onEnable: () => void}) {
  const themed = useThemedStyles(invitationStyles)
  return (
    <Screen scroll={false} showHeader={false}>
      <AuthBanner />
      <View style={styles.invitation}>
        <AIIcon size={74} />
        <Text accessibilityRole="header" style={themed.title}>
          {aiScreenCopy.consentDisabledTitle}
        </Text>
        <Text style={themed.text}>{aiScreenCopy.consentDisabledText}</Text>
        <PrimaryButton
          label={aiScreenCopy.consentEnable}
          onPress={onEnable}
          style={styles.button}
        />
      </View>
    </Screen>
  )
}

const styles = StyleSheet.create({
  invitation: {flex: 1, alignItems: 'center', justifyContent: 'center', gap: 10, padding: 24},
  button: {marginTop: 10, minWidth: 200},
})

const invitationStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      marginTop: 10,
      fontSize: 20,
      lineHeight: 26,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    text: {
      maxWidth: 420,
      fontSize: 14,
      lineHeight: 20,
      textAlign: 'center',
      color: colors.muted,
    },
  })
