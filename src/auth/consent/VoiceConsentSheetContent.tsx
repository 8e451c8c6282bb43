import type {ComponentProps} from 'react'
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {ConsentActions, ConsentIcon} from './ConsentSheetContent'
import {consentStyles} from './consentStyles'
import {OPENAI_PRIVACY_URL} from './legal'
import {LegalLink} from './LegalLink'
import type {VoiceConsentCopy} from './voiceConsentCopy'

/** Asks for consent before audio leaves the device. */
export function VoiceConsentSheetContent({
  alsoEnablesAi,
  copy,
}: {
  /** Set when the account has no AI consent yet. Allowing voice also gives it, so the sheet says so. */
  alsoEnablesAi: boolean
  copy: VoiceConsentCopy
}) {
  const shared = useThemedStyles(consentStyles)
  const styles = useThemedStyles(voiceStyles)
  const itemsOf = (items: readonly string[]) =>
    items.map(item => (
      <Text key={item} style={shared.detail}>
        • {item}
      </Text>
    ))
  return (
    <View testID="ai-voice-consent-modal" style={shared.column}>
      <ConsentIcon />
      <Text accessibilityRole="header" style={shared.title}>
        {copy.title}
      </Text>
      <Text style={shared.body}>{copy.intro}</Text>
      {alsoEnablesAi && (
        <View testID="ai-voice-consent-enables-ai" style={styles.notice}>
          <Text style={[shared.detail, styles.noticeText]}>{copy.alsoEnablesAi}</Text>
        </View>
      )}
      <View testID="ai-voice-consent-disclosure" style={[shared.card, styles.card]}>
        <Text style={styles.sectionTitle}>{copy.sentTitle}</Text>
        {itemsOf(copy.sentItems)}
        {alsoEnablesAi && (
          <>
            <Text style={[styles.sectionTitle, styles.nextSection]}>{copy.alsoEnablesAiTitle}</Text>
            {itemsOf(copy.alsoEnablesAiItems)}
          </>
        )}
        <Text style={[styles.sectionTitle, styles.nextSection]}>{copy.recipientTitle}</Text>
        <Text style={shared.detail}>{copy.recipient}</Text>
        <Text style={shared.footnote}>{copy.footnote}</Text>
        <View style={[shared.links, styles.links]}>
          <LegalLink
            label={copy.privacyLink}
            url="privacy"
            testID="ai-voice-consent-privacy-link"
          />
          <LegalLink
            label={copy.openAiLink}
            url={OPENAI_PRIVACY_URL}
            testID="ai-voice-consent-openai-link"
          />
        </View>
      </View>
    </View>
  )
}

export const VoiceConsentActions = ({
  copy,
  ...rest
}: {copy: VoiceConsentCopy} & Omit<ComponentProps<typeof ConsentActions>, 'allow' | 'cancel'>) => (
  <ConsentActions
    {...rest}
    allow={{label: copy.allow, testID: 'ai-voice-consent-allow'}}
    cancel={{label: copy.cancel, testID: 'ai-voice-consent-cancel'}}
  />
)

const voiceStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    notice: {
      width: '100%',
      padding: 12,
      borderRadius: radii.md,
      backgroundColor: colors.creamStrong,
    },
    noticeText: {textAlign: 'center'},
    card: {gap: 6},
    sectionTitle: {fontSize: 13, lineHeight: 18, fontWeight: '700', color: colors.ink},
    nextSection: {marginTop: 12},
    links: {marginTop: 6, rowGap: 10},
  })
