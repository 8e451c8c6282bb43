import {View} from 'react-native'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {AiConsentCopy} from './aiConsentCopy'
import {AiConsentDisclosure} from './AiConsentDisclosure'
import {ConsentButton} from './ConsentButton'
import {consentStyles} from './consentStyles'

export function ConsentIcon() {
  const styles = useThemedStyles(consentStyles)
  return (
    <View style={styles.icon}>
      <AIIcon size={64} />
    </View>
  )
}

export function SaveError({message}: {message: string}) {
  const styles = useThemedStyles(consentStyles)
  return (
    <View aria-live="polite">
      <Text style={styles.error}>{message}</Text>
    </View>
  )
}

/** Asks for the account's consent, before a feature sends text or context. */
export function ConsentSheetContent({
  copy,
  dataLabel,
  loading,
  saveError,
  onAllow,
  onDismiss,
}: {
  copy: AiConsentCopy
  dataLabel?: string
  loading: boolean
  saveError: string | null
  onAllow: () => void
  onDismiss: () => void
}) {
  const styles = useThemedStyles(consentStyles)
  return (
    <View testID="ai-consent-context-modal" style={styles.column}>
      <ConsentIcon />
      <Text accessibilityRole="header" style={styles.title}>
        {copy.contextTitle}
      </Text>
      <Text style={styles.body}>{copy.contextBody(dataLabel)}</Text>
      <AiConsentDisclosure copy={copy} />
      {saveError !== null && <SaveError message={saveError} />}
      <ConsentButton
        label={copy.enable}
        loading={loading}
        onPress={onAllow}
        testID="ai-consent-context-enable"
      />
      <ConsentButton
        label={copy.cancel}
        loading={loading}
        onPress={onDismiss}
        secondary
        testID="ai-consent-context-cancel"
      />
    </View>
  )
}
