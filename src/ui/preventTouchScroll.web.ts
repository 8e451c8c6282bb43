import type {ComponentRef} from 'react'
import type {View} from 'react-native'

/**
 * Scrolls nothing under a finger on the view while `isHeld` says so: the browser would take the finger
 * from a gesture that only begins after a long press. Answers how to stop that.
 */
export function preventTouchScroll(view: ComponentRef<typeof View>, isHeld: () => boolean) {
  const element = view as unknown as HTMLElement
  const hold = (event: TouchEvent) => {
    if (isHeld() && event.cancelable) event.preventDefault()
  }
  element.addEventListener('touchmove', hold, {passive: false})
  return () => element.removeEventListener('touchmove', hold)
}
