import {useEffect, useEffectEvent, useState} from 'react'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'

/** Another one is another form. */
type Opening = string | number | null

interface Wish<Step> {
  step: Step
  opening: Opening
  isHeard: boolean
}

/**
 * What is done with a form while somebody speaks to it ends the recording and waits for the last words,
 * which the form has only then. It isn't done if they aren't understood, which has been told, or if another
 * form stands in its place by then.
 */
export function useWhenHeard<Step = void>(
  opening: Opening,
  hearOut: SmartCaptureVoiceControls['hearOut'],
  /** Called when the form has been drawn with all that was said. */
  run: (step: Step) => void,
) {
  const [wish, setWish] = useState<Wish<Step> | null>(null)
  // For good: whoever comes back to that form hasn't asked again.
  if (wish && wish.opening !== opening) setWish(null)
  const runNow = useEffectEvent(run)
  useEffect(() => {
    if (!wish?.isHeard) return
    setWish(null)
    runNow(wish.step)
  }, [wish])
  return {
    isWaiting: wish?.isHeard === false,
    whenHeard: (step: Step): void => {
      const heard = hearOut()
      if (!heard) {
        setWish(null)
        return run(step)
      }
      const waiting = {step, opening, isHeard: false}
      setWish(waiting)
      void heard.then(isHeard =>
        setWish(now => (now === waiting ? (isHeard ? {...waiting, isHeard} : null) : now)),
      )
    },
  }
}
