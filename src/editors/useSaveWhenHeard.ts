import {useEffect, useEffectEvent, useRef, useState} from 'react'
import type {SmartCaptureVoiceControls} from '@/voice/useSmartCaptureVoice'
import type {RecordEditor} from './EditorHeader'

/** Saves what is there once the last words are, unless another form stands in its place by then. */
export function useSaveAfter(opening: number, save: () => void) {
  const [wish, setWish] = useState<{opening: number; isHeard: boolean} | null>(null)
  const own = wish?.opening === opening ? wish : null
  const saveAll = useEffectEvent(save)
  useEffect(() => {
    // By now the form has what was said.
    if (own?.isHeard) saveAll()
  }, [own])
  return {
    isWaiting: own?.isHeard === false,
    /** `heard` answers whether the words were understood; if not, that has been told. */
    saveAfter: (heard: Promise<boolean>): void => {
      const waiting = {opening, isHeard: false}
      setWish(waiting)
      void heard.then(isHeard =>
        setWish(now => (now === waiting ? (isHeard ? {opening, isHeard} : null) : now)),
      )
    },
  }
}

/** The form changes only when listening ends, so saving ends it and waits for what was said last. */
export function useSaveWhenHeard(
  {opening, isSaving, save}: Pick<RecordEditor, 'opening' | 'isSaving' | 'save'>,
  {state}: Pick<SmartCaptureVoiceControls, 'state'>,
  /** A press on the voice button; answers whether it succeeded. */
  turn: () => Promise<boolean>,
) {
  const lastTurn = useRef(Promise.resolve(true))
  const press = () => (lastTurn.current = turn())
  const {isWaiting, saveAfter} = useSaveAfter(opening, save)
  return {
    press,
    isSaving: isSaving || isWaiting,
    save: () => {
      if (state === 'recording') saveAfter(press())
      else if (state === 'parsing') saveAfter(lastTurn.current)
      else save()
    },
  }
}
