import {useEffect, useEffectEvent, useRef, useState} from 'react'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'
import type {RecordEditor} from './EditorHeader'

/** The form changes only when listening ends, so saving ends it and waits for what was said last. */
export function useSaveWhenHeard(
  {opening, isSaving, save}: Pick<RecordEditor, 'opening' | 'isSaving' | 'save'>,
  {state}: Pick<SmartCaptureVoiceControls, 'state'>,
  /** A press on the voice button; answers whether it succeeded. */
  turn: () => Promise<boolean>,
) {
  const lastTurn = useRef(Promise.resolve(true))
  const press = () => (lastTurn.current = turn())

  const [wish, setWish] = useState<{opening: number; isHeard: boolean} | null>(null)
  const own = wish?.opening === opening ? wish : null
  const saveForm = useEffectEvent(save)
  useEffect(() => {
    // By now the form has what was said.
    if (own?.isHeard) saveForm()
  }, [own])

  return {
    press,
    isSaving: isSaving || own?.isHeard === false,
    save: () => {
      if (state !== 'recording' && state !== 'parsing') return save()
      const heard = state === 'recording' ? press() : lastTurn.current
      const waiting = {opening, isHeard: false}
      setWish(waiting)
      void heard.then(isHeard =>
        // What was not understood has been told, and the form stays open.
        setWish(now => (now === waiting ? (isHeard ? {opening, isHeard} : null) : now)),
      )
    },
  }
}
