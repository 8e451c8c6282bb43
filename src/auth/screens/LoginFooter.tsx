import {StyleSheet, Switch, View} from 'react-native'
import type {AppLocale} from '@/i18n/locale'
import {switchThumbProps} from '@/ui/kit/platformProps'
import {Text} from '@/ui/Text'
import {palettes} from '@/ui/theme/palettes'
import {authCopy, legalNotice} from './copy'

const colors = palettes.light

interface LoginFooterProps {
  accepted: boolean
  error: boolean
  locale: AppLocale
  onAccept: (accepted: boolean) => void
  openPolicy: (kind: 'terms' | 'privacy') => void
}

export function LoginFooter({accepted, error, locale, onAccept, openPolicy}: LoginFooterProps) {
  const notice = legalNotice[locale]
  return (
    <View testID="auth-legal-consent" style={styles.footer}>
      <View accessibilityLiveRegion="polite">
        {error ? (
          <View testID="auth-legal-consent-error" style={styles.callout}>
            <Text style={styles.calloutText}>{notice.consentError}</Text>
          </View>
        ) : null}
      </View>
      <View style={styles.line}>
        <Text style={styles.notice}>
          {notice.prefix}
          <Text role="link" style={styles.link} onPress={() => openPolicy('terms')}>
            {notice.terms}
          </Text>
          {notice.connector}
          <Text role="link" style={styles.link} onPress={() => openPolicy('privacy')}>
            {notice.privacy}
          </Text>
          {notice.suffix}
        </Text>
        <LegalConsentSwitch accepted={accepted} onValueChange={onAccept} />
      </View>
    </View>
  )
}

function LegalConsentSwitch({
  accepted,
  onValueChange,
}: {
  accepted: boolean
  onValueChange: (accepted: boolean) => void
}) {
  return (
    <Switch
      testID="auth-legal-consent-switch"
      accessibilityLabel={authCopy.acceptTerms}
      value={accepted}
      onValueChange={onValueChange}
      trackColor={{false: colors.creamStrong, true: colors.green}}
      {...switchThumbProps(colors.surface)}
    />
  )
}

const styles = StyleSheet.create({
  footer: {
    width: '100%',
    maxWidth: 460,
    alignSelf: 'center',
    paddingHorizontal: 20,
    paddingVertical: 12,
  },
  callout: {
    marginBottom: 10,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: 14,
    backgroundColor: colors.roseSoft,
  },
  calloutText: {fontSize: 13, lineHeight: 18, color: colors.rose},
  line: {flexDirection: 'row', alignItems: 'center', gap: 12},
  notice: {flex: 1, fontSize: 12, lineHeight: 17, color: colors.muted},
  link: {color: colors.ink, textDecorationLine: 'underline'},
})
