import CircleQuestionMark from 'lucide-react-native/icons/circle-question-mark'
import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {AiConsentCopy} from './aiConsentCopy'
import {consentStyles} from './consentStyles'
import {LegalLink} from './LegalLink'

/** Explains which data is sent to the AI model and who stores it. The onboarding page uses `compact`. */
export function AiConsentDisclosure({
  copy,
  compact = false,
}: {
  copy: AiConsentCopy
  compact?: boolean
}) {
  const themed = useThemedStyles(consentStyles)
  const colors = useColors()
  const [isExpanded, setExpanded] = useState(true)
  return (
    <View testID="ai-consent-disclosure" style={[themed.card, compact && styles.compactCard]}>
      <View style={styles.heading}>
        <Text style={[styles.title, {color: colors.ink}, compact && styles.compactText]}>
          {copy.disclosureTitle}
        </Text>
        <Pressable
          testID="ai-consent-disclosure-help"
          accessibilityRole="button"
          accessibilityLabel={copy.disclosureHelp}
          accessibilityHint={copy.disclosureHelp}
          aria-expanded={isExpanded}
          hitSlop={10}
          onPress={() => setExpanded(!isExpanded)}
        >
          <CircleQuestionMark size={compact ? 16 : 18} strokeWidth={1.8} color={colors.muted} />
        </Pressable>
      </View>
      <Text style={[themed.detail, styles.centred, compact && styles.compactText]}>
        {copy.disclosure}
      </Text>
      <View style={themed.links}>
        <LegalLink
          label={copy.privacyLinkLabel}
          url="privacy"
          testID="ai-consent-privacy-link"
          compact={compact}
        />
      </View>
      {isExpanded && (
        <View testID="ai-consent-disclosure-details" style={styles.details}>
          {copy.disclosureDetails.map(detail => (
            <Text key={detail} style={[themed.detail, compact && styles.compactDetail]}>
              • {detail}
            </Text>
          ))}
          <Text style={[themed.footnote, compact && styles.compactDetail]}>
            {copy.disclosureFootnote}
          </Text>
        </View>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  compactCard: {padding: 8},
  heading: {flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 8},
  title: {flexShrink: 1, fontSize: 14, fontWeight: '700', textAlign: 'center'},
  centred: {textAlign: 'center', marginVertical: 8},
  details: {gap: 8, marginTop: 10},
  compactText: {fontSize: 11, lineHeight: 15},
  compactDetail: {fontSize: 10, lineHeight: 14},
})
