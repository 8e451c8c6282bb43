import {useEffect} from 'react'
import {useLatestCallback} from '@/ui/useLatestCallback'
import type {PinKeyHandlers} from './pinKeyHandlers'

type Listener = (event: KeyboardEvent) => void

/** Only the keypad mounted last, which is on top, receives key presses. */
const keypads: Listener[] = []
const onKeyDown: Listener = event => keypads.at(-1)?.(event)

const isInside = (event: KeyboardEvent, selector: string) =>
  event.target instanceof Element && event.target.closest(selector) !== null

/** Lets users type the PIN on a hardware keyboard, wherever the focus is. */
export function usePinKeyboardInput(keys: PinKeyHandlers) {
  const handleKey = useLatestCallback((event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return
    if (isInside(event, 'input, textarea, [contenteditable="true"]')) return
    if (event.key === 'Backspace') keys.onBackspace()
    // Ignores repeats of a held key, which would use up attempts.
    else if (event.repeat) return
    else if (/^\d$/.test(event.key)) keys.onDigit(event.key)
    else if (event.key === 'Enter' && !isInside(event, 'button, [role="button"]')) keys.onSubmit()
  })
  useEffect(() => {
    if (keypads.length === 0) document.addEventListener('keydown', onKeyDown)
    keypads.push(handleKey)
    return () => {
      keypads.splice(keypads.indexOf(handleKey), 1)
      if (keypads.length === 0) document.removeEventListener('keydown', onKeyDown)
    }
  }, [handleKey])
}
