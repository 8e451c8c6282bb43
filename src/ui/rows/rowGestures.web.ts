import type {ComponentRef} from 'react'
import type {FocusEvent, View} from 'react-native'
import GestureHandler from 'react-native-gesture-handler/lib/module/web/handlers/GestureHandler'

const gestures: {resetConfig: (this: GestureHandler) => void} = GestureHandler.prototype
const {resetConfig} = gestures

/**
 * A row leaves it to the page to scroll up and down. The package forgets that as soon as it sets the
 * gesture up, and a finger on a row could no longer move the list.
 */
gestures.resetConfig = function () {
  const touchAction = this._touchAction
  resetConfig.call(this)
  this._touchAction = touchAction
}

/**
 * A mouse that lets go after a swipe clicks the control on which the swipe began. Call it while
 * dragging: that one click is dropped.
 */
export function suppressClickAfterDrag() {
  const untilNextPress = new AbortController()
  const options = {capture: true, signal: untilNextPress.signal}
  const drop = (event: MouseEvent) => {
    // A key clicks as well, but with no mouse button.
    if (event.detail > 0) event.stopPropagation()
  }
  document.addEventListener('click', drop, options)
  document.addEventListener('pointerdown', () => untilNextPress.abort(), options)
}

/** False when the focus comes by a press, or back after one from a sheet that has closed. */
export const isKeyboardFocus = ({target}: FocusEvent): boolean =>
  (target as unknown as HTMLElement).matches(':focus-visible')

/**
 * The library puts the pane with a row's actions before the row, and the keyboard would meet "Delete"
 * before the task. The row has to be drawn above by its `zIndex` then.
 */
export function moveActionsAfterRow(actions: ComponentRef<typeof View>) {
  const pane = (actions as unknown as HTMLElement).parentElement
  pane?.parentElement?.append(pane)
}
