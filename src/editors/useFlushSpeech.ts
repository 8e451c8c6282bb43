import {useEffect, useEffectEvent, useState} from 'react'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'

/** Another one is another form. */
type Opening = string | number | null

interface DeferredAction<Step> {
  step: Step
  opening: Opening
  isSpeechProcessed: boolean
}

/**
 * What is done with a form while somebody speaks to it ends the recording and waits for the last words,
 * which the form has only then. It isn't done if they aren't understood, which has been told, or if another
 * form stands in its place by then.
 */
export function useFlushSpeech<Step = void>(
  opening: Opening,
  hearOut: SmartCaptureVoiceControls['flushSpeech'],
  /** Called when the form has been drawn with all that was said. */
  run: (step: Step) => void,
) {
  const [wish, setWish] = useState<DeferredAction<Step> | null>(null)
  // For good: whoever comes back to that form hasn't asked again.
  if (wish && wish.opening !== opening) setWish(null)
  const runNow = useEffectEvent(run)
  useEffect(() => {
    if (!wish?.isSpeechProcessed) return
    setWish(null)
    runNow(wish.step)
  }, [wish])
  return {
    isWaiting: wish?.isSpeechProcessed === false,
    runAfterSpeech: (step: Step): void => {
      const heard = hearOut()
      if (!heard) {
        setWish(null)
        return run(step)
      }
      const waiting = {step, opening, isSpeechProcessed: false}
      setWish(waiting)
      void heard.then(isSpeechProcessed =>
        setWish(now =>
          now === waiting ? (isSpeechProcessed ? {...waiting, isSpeechProcessed} : null) : now,
        ),
      )
    },
  }
}
