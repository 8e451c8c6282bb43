import {useState} from 'react'
import {useTranslation} from '@/i18n/i18n'
import {Sheet} from '@/ui/Sheet'
import type {ConsentPrompt} from './aiConsent'
import {aiConsentCopyFor} from './aiConsentCopy'
import {ConsentActions, ConsentSheetContent} from './ConsentSheetContent'
import type {AiConsentPromptContextValue} from './promptContext'
import {VoiceConsentActions, VoiceConsentSheetContent} from './VoiceConsentSheetContent'
import {aiVoiceConsentCopyFor} from './voiceConsentCopy'

interface ConsentSheetProps {
  /** Null closes the sheet. */
  prompt: ConsentPrompt | null
  consent: AiConsentPromptContextValue
  onClose: () => void
  onDismiss: () => void
}

/** Asks for the consent that a feature needs: to AI, or to sending the user's voice. */
export function ConsentSheet({prompt, consent, onClose, onDismiss}: ConsentSheetProps) {
  const shown = useShownPrompt(prompt, consent.hasAiConsent)
  const {language} = useTranslation()
  const actions = {
    loading: consent.isAiConsentSaving,
    saveError: consent.saveError,
    onAllow: () => void consent.allowPendingPrompt(),
    onDismiss: onClose,
  }
  const sheet = {
    visible: prompt !== null,
    showHeader: false,
    onClose,
    onDismiss,
  }
  const request = shown?.prompt.request
  if (request?.kind === 'voice') {
    const copy = aiVoiceConsentCopyFor(language, request.voiceMode)
    return (
      <Sheet
        {...sheet}
        title={copy.title}
        snapPoints={['88%']}
        contentPaddingBottom={16}
        footer={<VoiceConsentActions copy={copy} {...actions} />}
        testID="ai-voice-consent-sheet"
      >
        <VoiceConsentSheetContent alsoEnablesAi={shown?.alsoEnablesAi ?? false} copy={copy} />
      </Sheet>
    )
  }
  const copy = aiConsentCopyFor(language)
  return (
    <Sheet
      {...sheet}
      title={copy.contextTitle}
      snapPoints={['70%']}
      contentPaddingBottom={16}
      footer={
        <ConsentActions
          {...actions}
          allow={{label: copy.enable, testID: 'ai-consent-context-enable'}}
          cancel={{label: copy.cancel, testID: 'ai-consent-context-cancel'}}
        />
      }
      testID="ai-consent-context-sheet"
    >
      <ConsentSheetContent copy={copy} dataLabel={request?.dataLabel} />
    </Sheet>
  )
}

/**
 * Keeps the prompt's content until the sheet has closed. If AI consent was missing while the prompt was
 * open, the sheet keeps saying that allowing it enables AI, too.
 */
function useShownPrompt(open: ConsentPrompt | null, hasAiConsent: boolean) {
  const [shown, setShown] = useState<{prompt: ConsentPrompt; alsoEnablesAi: boolean} | null>(null)
  const isNew = open !== null && shown?.prompt !== open
  if (isNew || (open && !hasAiConsent && !shown?.alsoEnablesAi))
    setShown({prompt: open, alsoEnablesAi: !hasAiConsent})
  return shown
}
