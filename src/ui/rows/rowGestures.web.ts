import type {ComponentRef} from 'react'
import type {FocusEvent, View} from 'react-native'
import GestureHandler from 'react-native-gesture-handler/lib/module/web/handlers/GestureHandler'

const gestures: {resetConfig: (this: GestureHandler) => void} = GestureHandler.prototype
const {resetConfig} = gestures

/**
 * For react-native-gesture-handler 3.3.0; remove when `resetConfig` keeps `touchAction`. Rows set
 * `touchAction` so that the page can scroll vertically. The package resets it during setup, and touching a
 * row could no longer scroll the list.
 */
gestures.resetConfig = function () {
  const touchAction = this._touchAction
  resetConfig.call(this)
  this._touchAction = touchAction
}

/**
 * Drops the click that browsers send when a mouse button is released after a swipe. Call it while dragging.
 */
export function suppressClickAfterDrag() {
  const untilNextPress = new AbortController()
  const options = {capture: true, signal: untilNextPress.signal}
  const drop = (event: MouseEvent) => {
    // Clicks by keyboard have a `detail` of 0 and are kept.
    if (event.detail > 0) event.stopPropagation()
  }
  document.addEventListener('click', drop, options)
  document.addEventListener('pointerdown', () => untilNextPress.abort(), options)
}

/** Returns false if the focus comes from a press, or returns after one when a sheet closes. */
export const isKeyboardFocus = ({target}: FocusEvent): boolean =>
  (target as unknown as HTMLElement).matches(':focus-visible')

/**
 * Moves a row's actions after the row in the DOM, since keyboard users would otherwise reach "Delete"
 * before the task. The row then needs a higher `zIndex` than its actions.
 */
export function putRowActionsLastInTabOrder(actions: ComponentRef<typeof View>) {
  const pane = (actions as unknown as HTMLElement).parentElement
  pane?.parentElement?.append(pane)
}
