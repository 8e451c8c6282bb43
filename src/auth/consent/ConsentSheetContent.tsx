import type {ComponentProps} from 'react'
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

interface ConsentActionsProps {
  allow: Pick<ComponentProps<typeof ConsentButton>, 'label' | 'testID'>
  cancel: Pick<ComponentProps<typeof ConsentButton>, 'label' | 'testID'>
  loading: boolean
  saveError: string | null
  onAllow: () => void
  onDismiss: () => void
}

/** The prompt's buttons. They are in the sheet's footer, so they stay visible while the text scrolls. */
export function ConsentActions({
  allow,
  cancel,
  loading,
  saveError,
  onAllow,
  onDismiss,
}: ConsentActionsProps) {
  const styles = useThemedStyles(consentStyles)
  return (
    <View style={[styles.column, {gap: 10}]}>
      {saveError !== null && <SaveError message={saveError} />}
      <ConsentButton {...allow} loading={loading} onPress={onAllow} />
      <ConsentButton {...cancel} loading={loading} onPress={onDismiss} secondary />
    </View>
  )
}

/** Asks for the account's AI consent, before a feature sends text or context. */
export function ConsentSheetContent({copy, dataLabel}: {copy: AiConsentCopy; dataLabel?: string}) {
  const styles = useThemedStyles(consentStyles)
  return (
    <View testID="ai-consent-context-modal" style={styles.column}>
      <ConsentIcon />
      <Text accessibilityRole="header" style={styles.title}>
        {copy.contextTitle}
      </Text>
      <Text style={styles.body}>{copy.contextBody(dataLabel)}</Text>
      <AiConsentDisclosure copy={copy} />
    </View>
  )
}
