import {use, useEffect, useState} from 'react'
import {useTranslation} from '@/i18n/i18n'
import {Sheet} from '@/ui/Sheet'
import {aiConsentCopyFor} from './aiConsentCopy'
import type {ConsentPrompt} from './aiConsent'
import {ConsentSheetContent} from './ConsentSheetContent'
import {AiConsentPromptContext, type AiConsentPromptContextValue} from './promptContext'
import {VoiceConsentActions, VoiceConsentSheetContent} from './VoiceConsentSheetContent'
import {aiVoiceConsentCopyFor} from './voiceConsentCopy'

type Target = 'root' | 'settings'

/** A place where the consent prompt can appear; a request says which one shows it. */
export function AiConsentPromptHost({target}: {target: Target}) {
  const consent = use(AiConsentPromptContext)
  return consent && <ConsentSheet target={target} consent={consent} />
}

function ConsentSheet({target, consent}: {target: Target; consent: AiConsentPromptContextValue}) {
  const {prompt, hasAiConsent, abandonPrompt} = consent
  const open =
    prompt?.decision === null && (prompt.request.promptTarget ?? 'root') === target ? prompt : null
  const shown = useShownPrompt(open, hasAiConsent)
  const {language} = useTranslation()
  // Nobody could answer a prompt whose place has gone, and every later request would wait for it.
  useEffect(() => () => abandonPrompt(target), [abandonPrompt, target])

  const actions = {
    loading: consent.isAiConsentSaving,
    saveError: consent.saveError,
    onAllow: () => void consent.allowPendingPrompt(),
    onDismiss: consent.declinePendingPrompt,
  }
  const sheet = {
    visible: open !== null,
    showHeader: false,
    onClose: consent.declinePendingPrompt,
    onDismiss: consent.finishPromptDismissal,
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
      contentPaddingBottom="compact"
      testID="ai-consent-context-sheet"
    >
      <ConsentSheetContent copy={copy} dataLabel={request?.dataLabel} {...actions} />
    </Sheet>
  )
}

/**
 * What the sheet shows until it has gone: neither the decision nor the consent just given changes it.
 * Whoever is asked without the account's consent is told that this gives it too, from then on.
 */
function useShownPrompt(open: ConsentPrompt | null, hasAiConsent: boolean) {
  const [shown, setShown] = useState<{prompt: ConsentPrompt; alsoEnablesAi: boolean} | null>(null)
  const isNew = open !== null && shown?.prompt !== open
  if (isNew || (open && !hasAiConsent && !shown?.alsoEnablesAi))
    setShown({prompt: open, alsoEnablesAi: !hasAiConsent})
  return shown
}
