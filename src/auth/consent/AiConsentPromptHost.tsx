import {use, useEffect} from 'react'
import {lazyComponent} from '@/ui/lazyComponent'
import {AiConsentPromptContext, type AiConsentPromptContextValue} from './promptContext'

const ConsentSheet = lazyComponent(() => import('./ConsentSheet'), 'ConsentSheet', {prompt: null})

type Target = 'root' | 'settings'

/** A place where the consent prompt can appear; a request says which one shows it. */
export function AiConsentPromptHost({target}: {target: Target}) {
  const consent = use(AiConsentPromptContext)
  return consent && <Place target={target} consent={consent} />
}

function Place({target, consent}: {target: Target; consent: AiConsentPromptContextValue}) {
  const {prompt, abandonPrompt} = consent
  const isOpen = prompt?.decision === null && (prompt.request.promptTarget ?? 'root') === target
  // Nobody could answer a prompt whose place has gone, and every later request would wait for it.
  useEffect(() => () => abandonPrompt(target), [abandonPrompt, target])
  return (
    <ConsentSheet
      prompt={isOpen ? prompt : null}
      consent={consent}
      onClose={consent.declinePendingPrompt}
      onDismiss={consent.finishPromptDismissal}
    />
  )
}
