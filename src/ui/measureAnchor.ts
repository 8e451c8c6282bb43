import type {ComponentRef} from 'react'
import {Keyboard, type View} from 'react-native'

/** Position of a control in the window, in pixels. A popover opens beside it. */
export interface AnchorRect {
  x: number
  y: number
  width: number
  height: number
}

/** Maximum wait for the keyboard to close, in case its event never arrives. */
const KEYBOARD_TIMEOUT_MS = 400

function waitForKeyboardHidden(): Promise<void> {
  if (!Keyboard.isVisible()) {
    // Also blurs the text field where no keyboard is reported, as in browsers.
    Keyboard.dismiss()
    return Promise.resolve()
  }
  return new Promise(resolve => {
    const done = () => {
      clearTimeout(timeout)
      hidden.remove()
      resolve()
    }
    const hidden = Keyboard.addListener('keyboardDidHide', done)
    const timeout = setTimeout(done, KEYBOARD_TIMEOUT_MS)
    Keyboard.dismiss()
  })
}

const nextFrame = () => new Promise(resolve => requestAnimationFrame(resolve))

/**
 * Returns the position of the control that opens a picker, after the keyboard has closed and the layout has
 * settled. Null if the control isn't on the screen.
 */
export async function measureAnchor(
  control: ComponentRef<typeof View> | null,
): Promise<AnchorRect | null> {
  // After the keyboard closes, a sheet takes up to three frames to move down. Otherwise one frame is
  // enough.
  const frames = Keyboard.isVisible() ? 3 : 1
  await waitForKeyboardHidden()
  for (let frame = 0; frame < frames; frame++) await nextFrame()
  if (!control) return null
  return new Promise(resolve => {
    const timeout = setTimeout(resolve, 100, null)
    control.measureInWindow((x, y, width, height) => {
      clearTimeout(timeout)
      resolve(width > 0 && height > 0 ? {x, y, width, height} : null)
    })
  })
}
