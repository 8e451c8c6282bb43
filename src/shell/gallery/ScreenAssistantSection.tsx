/*
 * Walks through the screen assistant from its preflight window to a session. The button opens the
 * preflight, its start callback swaps it for the session, and the session returns to the closed
 * state when it finishes.
 */
import {useState} from 'react'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {ModalWindow} from '@/ui/ModalWindow'
import {ScreenAssistantPreflight} from '@/voice/screen-assistant/ScreenAssistantPreflight'
import {ScreenAssistantSession} from '@/voice/screen-assistant/ScreenAssistantSession'

/**
 * The session's tool calls and disconnect callback have no effect here.
 */
const ignore = () => {}

/** No screen of Android's or the browser's opens it. */
export function ScreenAssistantSection() {
  // One value instead of two flags, so the preflight and the session can't be shown together.
  const [step, setStep] = useState<'closed' | 'asking' | 'running'>('closed')
  const close = () => setStep('closed')
  return (
    <>
      <PrimaryButton label="Show the screen" onPress={() => setStep('asking')} />
      <ModalWindow transparent visible={step === 'asking'} onRequestClose={close}>
        <ScreenAssistantPreflight
          visible
          unavailable
          onClose={close}
          onStart={() => setStep('running')}
        />
      </ModalWindow>
      {step === 'running' && (
        <ScreenAssistantSession
          draftContext={{}}
          improveWithAi
          draftCount={0}
          onToolCall={ignore}
          onDisconnectReady={ignore}
          onFinished={close}
        />
      )}
    </>
  )
}
