import {useEffect} from 'react'
import {useLatestCallback} from '@/ui/useLatestCallback'
import type {PinKeyHandlers} from './pinKeyHandlers'

type Listener = (event: KeyboardEvent) => void

/** The keypad that appeared last lies on top; only it may take the digits. */
const keypads: Listener[] = []
const onKeyDown: Listener = event => keypads.at(-1)?.(event)

const isInside = (event: KeyboardEvent, selector: string) =>
  event.target instanceof Element && event.target.closest(selector) !== null

/** The computer's own keyboard, wherever on the keypad's screen the focus is. */
export function usePinKeyboardInput(keys: PinKeyHandlers) {
  const take = useLatestCallback((event: KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey || event.altKey) return
    if (isInside(event, 'input, textarea, [contenteditable="true"]')) return
    if (event.key === 'Backspace') keys.onBackspace()
    // A key that is held down must not use up tries.
    else if (event.repeat) return
    else if (/^\d$/.test(event.key)) keys.onDigit(event.key)
    else if (event.key === 'Enter' && !isInside(event, 'button, [role="button"]')) keys.onSubmit()
  })
  useEffect(() => {
    if (keypads.length === 0) document.addEventListener('keydown', onKeyDown)
    keypads.push(take)
    return () => {
      keypads.splice(keypads.indexOf(take), 1)
      if (keypads.length === 0) document.removeEventListener('keydown', onKeyDown)
    }
  }, [take])
}
