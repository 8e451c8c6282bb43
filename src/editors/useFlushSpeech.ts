import {useEffect, useEffectEvent, useState} from 'react'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'

/** Identifies the open form. */
type Opening = string | number | null

interface DeferredAction<Step> {
  step: Step
  opening: Opening
  isSpeechProcessed: boolean
}

/**
 * Delays an action on a form, such as saving, until pending speech has been processed and applied to the form. The
 * action is cancelled if processing fails (which shows an error) or if another form has been opened.
 */
export function useFlushSpeech<Step = void>(
  opening: Opening,
  flushSpeech: SmartCaptureVoiceControls['flushSpeech'],
  /** Called after the form has rendered with all dictated text. */
  run: (step: Step) => void,
) {
  const [deferredAction, setDeferredAction] = useState<DeferredAction<Step> | null>(null)
  // Cancelled permanently, so that the action doesn't run when the first form is opened again.
  if (deferredAction && deferredAction.opening !== opening) setDeferredAction(null)
  const runNow = useEffectEvent(run)
  useEffect(() => {
    if (!deferredAction?.isSpeechProcessed) return
    setDeferredAction(null)
    runNow(deferredAction.step)
  }, [deferredAction])
  return {
    isWaiting: deferredAction?.isSpeechProcessed === false,
    runAfterSpeech: (step: Step): void => {
      const speechProcessed = flushSpeech()
      if (!speechProcessed) {
        setDeferredAction(null)
        return run(step)
      }
      const newAction = {step, opening, isSpeechProcessed: false}
      setDeferredAction(newAction)
      void speechProcessed.then(isSpeechProcessed =>
        setDeferredAction(now =>
          now === newAction ? (isSpeechProcessed ? {...newAction, isSpeechProcessed} : null) : now,
        ),
      )
    },
  }
}
