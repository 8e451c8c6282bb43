import {use, useEffect} from 'react'
import {lazyComponent} from '@/ui/lazyComponent'
import {AiConsentPromptContext, type AiConsentPromptContextValue} from './promptContext'

const ConsentSheet = lazyComponent(() => import('./ConsentSheet'), 'ConsentSheet', {prompt: null})

type Target = 'root' | 'settings'

/** Shows the consent prompt of requests with this `promptTarget`. */
export function AiConsentPromptHost({target}: {target: Target}) {
  const consent = use(AiConsentPromptContext)
  return consent && <MountedHost target={target} consent={consent} />
}

function MountedHost({target, consent}: {target: Target; consent: AiConsentPromptContextValue}) {
  const {prompt, abandonPrompt} = consent
  const isOpen = prompt?.decision === null && (prompt.request.promptTarget ?? 'root') === target
  // If the host unmounts, nobody can answer its prompt, and all later requests would wait for it.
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
