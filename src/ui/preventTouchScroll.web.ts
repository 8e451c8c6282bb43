import type {ComponentRef} from 'react'
import type {View} from 'react-native'

/**
 * Prevents touch scrolling on the view while `isHeld` returns true. Otherwise the browser would start to
 * scroll and cancel a gesture that begins with a long press. Returns the cleanup.
 */
export function preventTouchScroll(view: ComponentRef<typeof View>, isHeld: () => boolean) {
  const element = view as unknown as HTMLElement
  const hold = (event: TouchEvent) => {
    if (isHeld() && event.cancelable) event.preventDefault()
  }
  element.addEventListener('touchmove', hold, {passive: false})
  return () => element.removeEventListener('touchmove', hold)
}
